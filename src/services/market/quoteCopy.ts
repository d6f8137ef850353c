import type { DailyQuotes } from '@/records/market'
import { useUserStore } from '@/stores/user'
import { getTodayString } from '@/utils/format'
import { readSwrCache, removeSwrCache, writeSwrCache } from '@/utils/swrCache'

/** Today's quotes as the device remembers them: shown at once, and always asked for anew. */

interface Copy {
  v: 2
  payload: DailyQuotes
}

const name = 'daily_quote_cache'
const whileTrading = 10 * 60_000
const afterwards = 24 * 60 * 60_000

/** Once trading is over, quotes last for the day that they are of; until then for minutes. */
function isGood({ market_status: status, ref_date }: DailyQuotes, age: number): boolean {
  const isOver = status === 'post_market' || status === 'disclosed'
  if (!(age >= 0 && age <= (isOver || status === 'closed' ? afterwards : whileTrading))) return false
  return !isOver || ref_date === getTodayString()
}

export const quoteCopy = {
  read() {
    const known = readSwrCache<Partial<Copy>>(name, useUserStore().userInfo)
    const { v, payload } = known?.data ?? {}
    if (v !== 2 || !payload || typeof payload !== 'object') return undefined
    return isGood(payload, Date.now() - known!.timestamp) ? { data: payload, timestamp: 0 } : undefined
  },
  /** Nothing is kept while the service has switched quotes off. */
  keep(_question: object, payload: DailyQuotes) {
    const { userInfo } = useUserStore()
    if (payload.estimate_enabled) writeSwrCache(name, userInfo, { v: 2, payload } satisfies Copy)
    else removeSwrCache(name, userInfo)
  },
}
