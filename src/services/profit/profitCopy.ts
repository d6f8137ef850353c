import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

interface Copies {
  [name: string]: { question: string; answer: unknown } | undefined
}

const read = () => readSwrCache<Copies>('profit_tab_cache', useUserStore().userInfo)?.data

/**
 * The last answer of each kind as the device remembers it: shown at once, and always asked for anew. It stands only
 * for its own question, never one portfolio's for the whole account, and only in the currency of now.
 */
export const profitCopy = <Question, Answer>(name: string) => ({
  read(question: Question) {
    const copy = read()?.[name]
    const { display_currency = undefined } = Object(copy?.answer) as { display_currency?: string }
    const isOurs = display_currency === undefined || display_currency === useUserStore().mainCurrency
    if (!copy || !isOurs || copy.question !== JSON.stringify(question)) return undefined
    return { data: copy.answer as Answer, timestamp: 0 }
  },
  keep(question: Question, answer: Answer) {
    const copy = { question: JSON.stringify(question), answer }
    writeSwrCache('profit_tab_cache', useUserStore().userInfo, { ...read(), [name]: copy })
  },
})
