/** Whether a web page answers at all; whose content it has, a browser doesn't tell other sites. */
export async function isPageReachable(address: string, timeout = 10_000): Promise<boolean> {
  const isOwn = new URL(address, location.href).origin === location.origin
  try {
    const answer = await fetch(address, {
      method: 'HEAD',
      mode: isOwn ? 'same-origin' : 'no-cors',
      credentials: 'omit',
      signal: AbortSignal.timeout(timeout),
    })
    return !isOwn || answer.ok
  } catch {
    return false
  }
}
