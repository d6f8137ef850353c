/** Local key-value storage. Values come back with their type; a missing key reads as undefined. */

export function readItem(key: string): unknown {
  const text = localStorage.getItem(key)
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** As it lies there, for who only looks whether it has changed. */
export const readItemText = (key: string): string | null => localStorage.getItem(key)

/** Throws when the device refuses, for instance because its storage is full. */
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

/** Listens for what other windows of the browser change; they share this storage. */
export function onItemChangedElsewhere(key: string, listener: () => void): void {
  window.addEventListener('storage', (event) => {
    if (event.key === key) listener()
  })
}
