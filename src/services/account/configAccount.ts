/** An account of the service elsewhere, by which users find it. */
export interface ConfigAccount {
  id: string
  name: string
}

/** Operators keep it as a record, or as its JSON text; without an id there is none. */
export function readConfigAccount(value: unknown, usualName: string): ConfigAccount | undefined {
  try {
    const record: unknown = typeof value === 'string' && value ? JSON.parse(value) : value
    const { id, name } = Object(record) as { id?: unknown; name?: unknown }
    return id ? { id: String(id), name: String(name || usualName) } : undefined
  } catch {
    return undefined
  }
}
