import type { DividendEvent, DividendShare } from '@/records/dividends'
import type { demoData } from '@/services/home/demoFigures'
import { formatMoney } from '@/utils/format'

export const dividendStatuses: Record<string, { label: string; tone: 'waiting' | 'done' }> = {
  upcoming: { label: '预分红', tone: 'waiting' },
  unrecorded: { label: '待记账', tone: 'waiting' },
}
export const dividendStatus = (status: string) =>
  dividendStatuses[status] ?? ({ label: '已到账', tone: 'done' } as const)

/** What one dividend, or one portfolio's part of it, is worth in the user's currency; without that in CNY. */
export function dividendMoney(
  { amount, display }: { amount: number | null | undefined; display: number | null | undefined },
  currency: string,
): string {
  const hasTwin = currency !== 'CNY' && display !== null && display !== undefined
  return hasTwin ? formatMoney(display, currency) : formatMoney(amount ?? 0, 'CNY')
}

/** What the record page begins with: the amount in the currency in which the holding is settled. */
export const dividendRecordQuery = (
  { ex_date, cash_div_tax }: DividendEvent,
  { asset_id, settled_earned, quantity }: DividendShare,
): Record<string, string> => ({
  assetId: asset_id,
  type: 'dividend',
  date: ex_date,
  amount: String(settled_earned),
  cashDivTax: String(cash_div_tax),
  quantity: String(quantity),
})

export const demoDividends = (events: (typeof demoData)['homeStats']['dividend_events']): DividendEvent[] =>
  events.slice(0, 5).map(({ asset_name, asset_code, ex_date, amount, status, portfolio_names }) => ({
    ...{ asset_id: '', asset_name, asset_code, ex_date, record_date: '', pay_date: '', cash_div_tax: 0 },
    ...{ quantity: 0, amount, display_amount: amount, original_currency: 'CNY', status },
    sub_holdings: portfolio_names.map((portfolio_name) => ({
      ...{ asset_id: '', portfolio_name, quantity: 0, earned: amount, display_earned: amount },
      ...{ settled_earned: amount, has_recorded: status !== 'unrecorded' },
      ratio: 100,
    })),
  }))
