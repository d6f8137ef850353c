/** Local key-value storage for JSON values. A missing key returns undefined. */

export function readItem(key: string): unknown {
  const text = localStorage.getItem(key)
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** The stored text, to check whether a value has changed. */
export const readItemText = (key: string): string | null => localStorage.getItem(key)

/** Throws if the storage is full. */
export function writeItem(key: string, value: unknown): void {
  if (value === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, JSON.stringify(value))
}

export function removeItem(key: string): void {
  localStorage.removeItem(key)
}

export function storageKeys(): string[] {
  return Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index)).filter(
    (key): key is string => key !== null,
  )
}

/** Listens for changes by other windows of the browser, which share the storage. */
export function onItemChangedElsewhere(key: string, listener: () => void): void {
  window.addEventListener('storage', (event) => {
    if (event.key === key) listener()
  })
}
