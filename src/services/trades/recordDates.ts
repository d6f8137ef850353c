import type { Asset } from '@/api/assets'
import { shiftDays, toDay, weekday } from '@/api/days'
import type { TradingDayCheck } from '@/api/market'
import { monthDayOf, weekdayNames } from '@/utils/format'
import { dateKindOf } from './transactionLabels'

/** The weekday of a date, e.g. "周五"; empty if it is invalid. */
export const weekdayOf = (date: string): string => weekdayNames[weekday(toDay(date))] ?? ''

/** `as_of_date` is the date of the trade. If it is missing, `date` is used. */
export interface DatedTrade {
  date?: string
  as_of_date?: string | null
}

export const dayOfTrade = ({ as_of_date, date }: DatedTrade): string =>
  (as_of_date || date || '').slice(0, 10)

/** The latest dates with a net asset value, preceded by today if it isn't among them. */
export function navDateChips(recent: string[], today: string): { date: string; label: string }[] {
  const chips = recent.map((date) => ({ date, label: monthDayOf(date) }))
  return recent.includes(today) ? chips : [{ date: today, label: '今日' }, ...chips]
}

/**
 * The initial date of the form. For funds, the date of the latest net asset value, unless it is older than two weeks.
 * For other assets, the last trading day before today, as today's data is incomplete.
 */
export async function defaultRecordDate(question: {
  asset: Pick<Asset, 'is_custom' | 'is_exchange_traded'>
  type: string
  today: string
  recentNavDates: string[]
  checkTradingDay: (date: string) => Promise<TradingDayCheck | undefined>
}): Promise<string> {
  const { asset, type, today, recentNavDates, checkTradingDay } = question
  const [newest] = recentNavDates
  const isPricedByNetValue = !asset.is_custom && dateKindOf(asset, type).dateKind === 'nav'
  if (isPricedByNetValue && newest && newest > shiftDays(today, -14)) return newest
  try {
    const check = await checkTradingDay(today)
    if (!check?.is_trading_day) return check?.prev_trading_day || today
    const yesterday = shiftDays(today, -1)
    const before = await checkTradingDay(yesterday)
    return before?.is_trading_day ? yesterday : before?.prev_trading_day || yesterday
  } catch {
    return today
  }
}

/** Explains which date in a statement to use. */
export function dateHelpText(asset: Asset, type: string): string {
  if (type === 'dividend') {
    return '分红场景：请选择登记日（优先）、除息日或确认日。\n\n登记日是基金公司确定分红权益的日期，是分红计算的核心日期。'
  }
  if (asset.type === 'gold') {
    return '黄金（成交日）：请选择这笔操作的成交归属日。\n\n黄金按上海黄金交易所 Au99.99（市场俗称「黄金9999」）的当日成交价估值，非交易日无报价；若通过银行积存金买入，以渠道确认的成交日为准。'
  }
  if (dateKindOf(asset, type).dateKind === 'nav') {
    return '场外基金（净值日）：请选择这笔操作的净值归属日，⚠️注意不是“确认时间”，销售平台的确认时间一般比净值日晚1～2个工作日。\n\n例子：比如A股交易日15点前买入，那净值日就是当日，而确认时间一般是下个交易日；如果15点后买入，净值日就是下一个交易日。'
  }
  return '场内/股票（成交日）：请选择成交归属日（通常就是成交日）。\n\n例子：\n1）T 日成交：归属日选 T 日。\n2）如果你记录的是成交回补/差额调整，请以券商成交回单的日期为准。'
}
