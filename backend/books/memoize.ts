import type { Account } from '../accounts/account'

interface Memoized {
  parts: object[]
  result: unknown
}
const caches = new WeakMap<Account, Map<string, Memoized>>()

/**
 * Caches a result until one of the objects in `parts` is replaced, e.g. a holding's valuation. `name` must contain
 * everything else on which the result depends.
 */
export function memoize<Found>(account: Account, name: string, parts: object[], work: () => Found): Found {
  const all = caches.get(account) ?? new Map<string, Memoized>()
  const cached = all.get(name)
  if (cached?.parts.length === parts.length && cached.parts.every((part, index) => part === parts[index])) {
    return cached.result as Found
  }
  const result = work()
  caches.set(account, all.set(name, { parts, result }))
  return result
}
