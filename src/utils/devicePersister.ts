import { whenIdle } from '@/platform/window'
import { useUserStore } from '@/stores/user'
import { persistedQueryKey, readSwrCache, writeSwrCache } from './swrCache'

interface Copy {
  question: string
  answer: unknown
  keptAt: number
}

interface Rules<Data> {
  /** How many responses are kept, one per set of parameters. */
  maxCopies?: number
  /** The part of a response that is saved. */
  part?: (data: NoInfer<Data>) => Data
  /** Whether a saved response may still be shown. */
  isGood?: (data: NoInfer<Data>, keptAt: number) => boolean
}

/** Limits the number of records per query, as a device offers only a few megabytes for the whole app. */
const maxRecords = 1000
/** The length of a list, or of the longest list in a record, e.g. the days of a chart. */
const lengthOf = (data: unknown): number =>
  Array.isArray(data)
    ? data.length
    : Math.max(1, ...Object.values(Object(data)).map((part) => (Array.isArray(part) ? part.length : 1)))

/**
 * The user's display currency when the response was saved. A portfolio in another currency has it in
 * `secondary_currency`, and its own in `display_currency`.
 */
function currencyOf(record: unknown): string | undefined {
  const { secondary_currency, display_currency, displayCurrency } = Object(record) as Record<string, string>
  return secondary_currency || display_currency || displayCurrency
}

/**
 * Saves the latest responses on the device. `useQuery` shows them at the next start until the backend has responded.
 * Writes remove the responses that they make stale. Responses in another display currency aren't shown.
 */
export function devicePersister<Params, Data>(name: string, rules: Rules<Data> = {}) {
  const { maxCopies = 1, part = (data) => data, isGood = () => true } = rules
  const readAll = (path: string) => {
    const stored = readSwrCache<Copy[]>(persistedQueryKey(name, path), useUserStore().userInfo)?.data
    return Array.isArray(stored) ? stored : []
  }

  return {
    read(params: Params, path: string): Data | undefined {
      const { mainCurrency } = useUserStore()
      const key = JSON.stringify(params)
      const copy = readAll(path).find((each) => each.question === key)
      if (!copy || !isGood(copy.answer as Data, copy.keptAt)) return undefined
      const currencies = [copy.answer].flat().map(currencyOf)
      const isOfNow = currencies.every((currency = mainCurrency) => currency === mainCurrency)
      return isOfNow ? (copy.answer as Data) : undefined
    },
    keep(params: Params, data: Data, path: string): void {
      const user = useUserStore()
      const { ledgerOwner: owner } = user
      const keptAt = Date.now()
      const write = () => {
        if (owner !== user.ledgerOwner) return
        const copy: Copy = { question: JSON.stringify(params), answer: part(data), keptAt }
        let room = maxRecords - lengthOf(data)
        const others = readAll(path)
          .filter((each) => each.question !== copy.question)
          .slice(0, maxCopies - 1)
          .filter((each) => (room -= lengthOf(each.answer)) >= 0)
        writeSwrCache(persistedQueryKey(name, path), user.userInfo, [copy, ...others])
      }
      // Saving hundreds of records takes a while, so they are rendered first.
      if (Array.isArray(data)) whenIdle(write)
      else write()
    },
  }
}
