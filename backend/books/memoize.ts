import type { Account } from '../accounts/account'

interface Kept {
  parts: object[]
  found: unknown
}
const kept = new WeakMap<Account, Map<string, Kept>>()

/**
 * What was worked out of some parts stands until one of them is replaced, as the figures of a holding are when it
 * changes or a day begins. The name covers all that the parts don't tell.
 */
export function memoize<Found>(account: Account, name: string, parts: object[], work: () => Found): Found {
  const all = kept.get(account) ?? new Map<string, Kept>()
  const known = all.get(name)
  if (known?.parts.length === parts.length && known.parts.every((part, place) => part === parts[place])) {
    return known.found as Found
  }
  const found = work()
  kept.set(account, all.set(name, { parts, found }))
  return found
}
