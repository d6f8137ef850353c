import { ENV_MODE } from '@/config'

/** Addresses come from messages and links, so from outside: only known kinds are opened. */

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

/** A web page that the app itself shows: over https, and at a desk over http too. */
export function isWebAddress(address: unknown): address is string {
  const scheme = schemeOf(address)
  return scheme === 'https:' || (scheme === 'http:' && ENV_MODE === 'local')
}

/** What a message may open in the phone's browser. */
export function isBrowserAddress(address: unknown): address is string {
  return ['https:', 'http:'].includes(schemeOf(address) ?? '')
}

/** What a store button may open: a web page, or the store itself. */
export function isStoreAddress(address: unknown): address is string {
  return isBrowserAddress(address) || storeSchemes.includes(schemeOf(address) ?? '')
}
