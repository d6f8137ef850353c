import { whenIdle } from '@/platform/window'
import { useUserStore } from '@/stores/user'
import { persistedQueryKey, readSwrCache, writeSwrCache } from './swrCache'

interface Copy {
  question: string
  answer: unknown
  keptAt: number
}

interface Rules<Answer> {
  /** Of so many questions the last answer is remembered. */
  most?: number
  /** What is written down of an answer. */
  part?: (answer: NoInfer<Answer>) => Answer
  /** Whether it may still be shown. */
  isGood?: (answer: NoInfer<Answer>, keptAt: number) => boolean
}

/** A device keeps a few megabytes for the whole app: long lists push older ones out sooner. */
const mostRecords = 1000
/** Of a list, or of the longest one in a record, such as the days of a chart. */
const lengthOf = (answer: unknown): number =>
  Array.isArray(answer)
    ? answer.length
    : Math.max(1, ...Object.values(Object(answer)).map((part) => (Array.isArray(part) ? part.length : 1)))

/** In which the user reads money. A portfolio with a currency of its own names the user's beside it. */
function currencyOf(record: unknown): string | undefined {
  const { secondary_currency, display_currency, displayCurrency } = Object(record) as Record<string, string>
  return secondary_currency || display_currency || displayCurrency
}

/**
 * What the device remembers of the service's answers, each under its own question: shown at once, and always asked for
 * anew. What this device writes takes the copies along that it made old. Amounts stand only in the currency of now.
 */
export function devicePersister<Question, Answer>(name: string, rules: Rules<Answer> = {}) {
  const { most = 1, part = (answer) => answer, isGood = () => true } = rules
  const readAll = (path: string) => {
    const kept = readSwrCache<Copy[]>(persistedQueryKey(name, path), useUserStore().userInfo)?.data
    return Array.isArray(kept) ? kept : []
  }

  return {
    read(question: Question, path: string): Answer | undefined {
      const { mainCurrency } = useUserStore()
      const asked = JSON.stringify(question)
      const copy = readAll(path).find((each) => each.question === asked)
      if (!copy || !isGood(copy.answer as Answer, copy.keptAt)) return undefined
      const currencies = [copy.answer].flat().map(currencyOf)
      const isOfNow = currencies.every((currency = mainCurrency) => currency === mainCurrency)
      return isOfNow ? (copy.answer as Answer) : undefined
    },
    keep(question: Question, answer: Answer, path: string): void {
      const user = useUserStore()
      const { ledgerOwner: owner } = user
      const keptAt = Date.now()
      const write = () => {
        if (owner !== user.ledgerOwner) return
        const copy: Copy = { question: JSON.stringify(question), answer: part(answer), keptAt }
        let room = mostRecords - lengthOf(answer)
        const others = readAll(path)
          .filter((each) => each.question !== copy.question)
          .slice(0, most - 1)
          .filter((each) => (room -= lengthOf(each.answer)) >= 0)
        writeSwrCache(persistedQueryKey(name, path), user.userInfo, [copy, ...others])
      }
      // Writing down hundreds of records takes a while: first they are drawn.
      if (Array.isArray(answer)) whenIdle(write)
      else write()
    },
  }
}
