/**
 * Files in memory: chosen pictures and documents, and copies made of them. Other code refers to them by short
 * references. They stay until `deleteFile`.
 */

const files = new Map<string, Blob>()
let count = 0

export function storeFile(file: Blob): string {
  const reference = `file:${++count}`
  files.set(reference, file)
  return reference
}

export async function readFile(reference: string): Promise<Blob | undefined> {
  return files.get(reference)
}

export function deleteFile(reference: string): void {
  const address = addresses.get(reference)
  if (address) URL.revokeObjectURL(address)
  addresses.delete(reference)
  files.delete(reference)
}

const addresses = new Map<string, string>()

/** A URL for an image or a link. A URL passed instead of a reference is returned unchanged. */
export function fileAddress(reference: string): string {
  const file = files.get(reference)
  if (!file) return reference
  const address = addresses.get(reference) ?? URL.createObjectURL(file)
  addresses.set(reference, address)
  return address
}

export async function readFileAsBase64(reference: string): Promise<string> {
  const file = files.get(reference)
  if (!file) throw { errMsg: 'readFile:fail file not found' }
  const bytes = new Uint8Array(await file.arrayBuffer())
  let text = ''
  for (let start = 0; start < bytes.length; start += 0x8000) {
    text += String.fromCharCode(...bytes.subarray(start, start + 0x8000))
  }
  return btoa(text)
}
