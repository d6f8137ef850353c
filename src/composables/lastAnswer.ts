import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

interface Copy {
  question: string
  answer: unknown
}

/**
 * The last answer of each kind as the device remembers it: shown at once, and always asked for anew. It stands only
 * for its own question, never one portfolio's for the whole account, and only in the currency of now.
 */
export function lastAnswer<Question, Answer>(name: string) {
  const key = `profit_tab_cache:${name}`
  return {
    read(question: Question) {
      const { userInfo, mainCurrency } = useUserStore()
      const copy = readSwrCache<Copy>(key, userInfo)?.data
      const { display_currency = mainCurrency } = Object(copy?.answer) as { display_currency?: string }
      if (!copy || display_currency !== mainCurrency || copy.question !== JSON.stringify(question)) {
        return undefined
      }
      return { data: copy.answer as Answer, timestamp: 0 }
    },
    keep(question: Question, answer: Answer) {
      const copy: Copy = { question: JSON.stringify(question), answer }
      writeSwrCache(key, useUserStore().userInfo, copy)
    },
  }
}
