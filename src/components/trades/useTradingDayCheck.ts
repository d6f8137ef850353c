import { shallowRef } from 'vue'
import { checkTradingDay } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { showDialog } from '@/platform/dialogs'
import { toMarketCode } from '@/services/trades/transactionLabels'

interface MarketOfAsset {
  market?: string | null
  /** True for funds, whose price is the day's net asset value. */
  byNetValue: boolean
}

/**
 * Warns if the chosen date isn't a trading day. Resolves to true if the date is a trading day or the user keeps it;
 * otherwise calls `chooseAgain`.
 */
export function useTradingDayCheck(getAsset: () => MarketOfAsset, chooseAgain: () => void) {
  const chosen = shallowRef<{ date: string; market: string }>()
  const day = useQuery(checkTradingDay, () => chosen.value)

  return async function checkDate(date: string): Promise<boolean> {
    const { market, byNetValue } = getAsset()
    const params = { date, market: toMarketCode(market) }
    chosen.value = params
    await day.settled()
    if (chosen.value !== params) return false
    if (day.data.value?.is_trading_day !== false) return true
    const { confirm } = await showDialog({
      title: '非交易日提醒',
      content: `${date} 为非交易日。\n\n${byNetValue ? '净值确认日' : '成交日'}应为交易日，未来最近交易日为 ${day.data.value.next_trading_day || '下一交易日'}。`,
      cancelText: '重新选择',
      confirmText: '仍要记录',
    })
    if (!confirm) chooseAgain()
    return confirm
  }
}
