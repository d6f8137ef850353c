/** An account of the app's provider on another platform, e.g. for support. */
export interface ConfigAccount {
  id: string
  name: string
}

/** Reads an account from the app's configuration: an object or its JSON text. Undefined without an id. */
export function readConfigAccount(value: unknown, usualName: string): ConfigAccount | undefined {
  try {
    const record: unknown = typeof value === 'string' && value ? JSON.parse(value) : value
    const { id, name } = Object(record) as { id?: unknown; name?: unknown }
    return id ? { id: String(id), name: String(name || usualName) } : undefined
  } catch {
    return undefined
  }
}
