const fetched = new Map<string, Promise<void>>()

/** In milliseconds. No other page opens meanwhile, and on a dead connection browsers would wait for minutes. */
const timeout = 60_000

async function fetchFile(address: string): Promise<void> {
  const response = await fetch(address, { signal: AbortSignal.timeout(timeout) })
  if (!response.ok) throw new Error(`${address}: ${response.status}`)
  // Reads the whole file, so that the import finds it in the browser's cache.
  await response.blob()
  if (address.endsWith('.css')) return
  // Lets the browser compile the script while other files are loading.
  const link = document.createElement('link')
  document.head.append(Object.assign(link, { rel: 'modulepreload', crossOrigin: '', href: address }))
}

/**
 * Most browsers remember that a module couldn't be imported, and refuse it until the app is restarted. So the build
 * calls this before each `import()`, with all files that the imported code needs: `fetch` can be repeated.
 */
export async function fetchFiles(addresses: string[]): Promise<void> {
  const files = addresses.map((address) => {
    const file = fetched.get(address) ?? fetchFile(address)
    fetched.set(address, file)
    file.catch(() => fetched.delete(address))
    return file
  })
  await Promise.all(files)
}
