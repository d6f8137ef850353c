/**
 * The id in a QR code for signing in to the web version; undefined for other codes. The code's URL is never opened.
 */
export function readSceneId(text: string, webAddress: string): string | undefined {
  let code: URL
  try {
    code = new URL(text)
  } catch {
    return undefined
  }
  const domain = new URL(webAddress).hostname
  const isOurs = code.hostname === domain || code.hostname.endsWith(`.${domain}`)
  if (!isOurs || !/^https?:$/.test(code.protocol) || code.pathname !== '/web/scan-login') return undefined
  return /^\?scene_id=([\w-]+)/.exec(code.search)?.[1]
}
