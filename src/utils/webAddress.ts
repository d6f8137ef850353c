import { ENV_MODE } from '@/config'

/** URLs come from messages and links, so only known schemes are opened. */

const storeSchemes = [
  'itms-apps:',
  'itms-appss:',
  'market:',
  'appmarket:',
  'store:',
  'mimarket:',
  'oppomarket:',
  'vivomarket:',
]

function schemeOf(address: unknown): string | undefined {
  if (typeof address !== 'string') return undefined
  try {
    return new URL(address.trim()).protocol
  } catch {
    return undefined
  }
}

/** Whether the app may show a web page itself: only https, and http during development. */
export function isWebAddress(address: unknown): address is string {
  const scheme = schemeOf(address)
  return scheme === 'https:' || (scheme === 'http:' && ENV_MODE === 'local')
}

/** Whether a message may open the URL in the phone's browser. */
export function isBrowserAddress(address: unknown): address is string {
  return ['https:', 'http:'].includes(schemeOf(address) ?? '')
}

/** Whether a store button may open the URL: a web page or an app store. */
export function isStoreAddress(address: unknown): address is string {
  return isBrowserAddress(address) || storeSchemes.includes(schemeOf(address) ?? '')
}
