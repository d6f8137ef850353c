import type { DividendEvent, DividendShare, RankedDividends } from '@/api/dividends'
import { readFigure } from '@/api/numbers'
import type { demoData } from '@/services/home/demoFigures'
import { getCurrencySymbol } from '@/utils/currency'
import { formatConverted, formatShare, getTodayString } from '@/utils/format'

const dividendStatuses: Record<string, { label: string; tone: 'waiting' | 'done' }> = {
  upcoming: { label: '预分红', tone: 'waiting' },
  unrecorded: { label: '待记账', tone: 'waiting' },
}
export const dividendStatus = (status: string) =>
  dividendStatuses[status] ?? ({ label: '已到账', tone: 'done' } as const)

type Amount = number | null | undefined

export const dividendMoney = ({ amount, display }: { amount: Amount; display: Amount }, currency: string) =>
  formatConverted(currency, display, amount)

/** The total of a dividend in all portfolios. */
export const eventMoney = (
  { amount, display_amount, earned, display_earned }: DividendEvent,
  currency: string,
): string => dividendMoney({ amount: earned ?? amount, display: display_earned ?? display_amount }, currency)

/** One portfolio's part of a dividend. */
export const shareMoney = (
  { earned, display_earned }: Pick<DividendShare, 'earned' | 'display_earned'>,
  currency: string,
): string => dividendMoney({ amount: earned, display: display_earned }, currency)

/** The id of the holding that received a dividend, which the backend may send in another field. Empty if unknown. */
export const holdingIdOf = (dividend: { asset_id?: string; assetId?: string; id?: string }): string =>
  dividend.asset_id || dividend.assetId || dividend.id || ''

/** The ex-dividend date, which the backend may send in another field or without hyphens. Empty if unknown. */
export const exDateOf = ({ date, ex_date }: { date?: string; ex_date?: string }): string =>
  (date || ex_date || '').replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')

/**
 * A unique key. It contains the dividend's id, or its amount if the backend omits the id, as an asset can have two on
 * one day.
 */
export const dividendKey = ({
  sub_holdings: [share],
  ...dividend
}: Pick<DividendEvent, 'ex_date' | 'amount' | 'sub_holdings'> & { asset_id?: string }) =>
  [exDateOf(dividend), holdingIdOf(dividend), share?.dividend_id ?? dividend.amount].join()

/** A key that all holdings of an asset share. A custom asset has only one holding. */
export const assetKey = ({ asset_id, system_asset_id }: { asset_id: string; system_asset_id: string }) =>
  system_asset_id || asset_id

const holdingsOf = ({ sub_holdings, ...whole }: { asset_id: string; sub_holdings: { asset_id: string }[] }) =>
  [whole, ...sub_holdings].map(holdingIdOf).filter(Boolean)

/** Whether the asset paid this dividend. The backend may omit the `system_asset_id` of a dividend. */
export const isDividendOf = (asset: RankedDividends, event: DividendEvent): boolean =>
  assetKey(event) === assetKey(asset) || holdingsOf(event).some((id) => holdingsOf(asset).includes(id))

/** Announced dividends aren't part of any total, as the units may be sold before the ex-dividend date. */
export const isAnnounced = (event: DividendEvent) => exDateOf(event) > getTodayString()

/** The number of dividends, with announced ones separately: "共 174 笔，另有 2 笔未除权". */
export const dividendCount = (all: number, announced: number) =>
  `共 ${all - announced} 笔${announced ? `，另有 ${announced} 笔未除权` : ''}`

/** Without a symbol if the backend doesn't state the currency. */
export function perUnitText(perUnit: unknown, currency?: string): string {
  const figure = readFigure(perUnit)?.toFixed(4)
  return figure ? (currency ? getCurrencySymbol(currency) : '') + figure : '--'
}

export const shareText = (ratio: unknown) => `${formatShare(readFigure(ratio))}%`

export const portfolioName = ({ portfolio_name }: { portfolio_name?: string }) => portfolio_name || '默认组合'

/**
 * How many portfolios received a dividend, or how many holdings of one portfolio: it may hold a fund twice, e.g. with
 * two brokers.
 */
export function recipientCount(parts: readonly { portfolio_name: string }[]): string {
  const { size } = new Set(parts.map(portfolioName))
  return size > 1 ? `${size}个组合` : `${parts.length}笔持仓`
}

/** The data for the details of a dividend, in total or for one portfolio. */
export function dividendEntry(event: DividendEvent, currency: string, share?: DividendShare) {
  return {
    ...event,
    ex_date: exDateOf(event),
    portfolio_name: portfolioName(share ?? event.sub_holdings[0] ?? {}),
    quantity: share?.quantity ?? event.quantity,
    money: share ? shareMoney(share, currency) : eventMoney(event, currency),
  }
}

/** The part that a button next to the whole dividend records: all of it. */
export const onlyShare = (event: DividendEvent): DividendShare => {
  const [share] = event.sub_holdings
  return {
    portfolio_name: '',
    ratio: 100,
    has_recorded: false,
    ...share,
    asset_id: holdingIdOf(share ?? {}) || holdingIdOf(event),
    quantity: event.quantity,
    earned: event.amount,
    display_earned: event.display_amount,
  }
}

const figureParam = (figure: number | null | undefined) => String(figure || '')

/** In the currency in which the holding is settled, or in CNY if the backend doesn't convert it. */
export const settledAmount = ({ settled_earned, earned }: DividendShare): number => settled_earned ?? earned

/** The query for the page that records a dividend. */
export const dividendRecordQuery = (
  { ex_date, cash_div_tax }: DividendEvent,
  share: DividendShare,
): Record<string, string> => ({
  assetId: holdingIdOf(share),
  type: 'dividend',
  ...(share.dividend_id && { dividendId: share.dividend_id }),
  date: ex_date,
  amount: figureParam(settledAmount(share)),
  cashDivTax: figureParam(cash_div_tax),
  quantity: figureParam(share.quantity),
})

export const demoDividends = (events: (typeof demoData)['homeStats']['dividend_events']): DividendEvent[] =>
  events.slice(0, 5).map(({ asset_name, asset_code, ex_date, amount, status, portfolio_names }) => ({
    asset_id: '',
    system_asset_id: '',
    asset_name,
    asset_code,
    ex_date,
    record_date: '',
    pay_date: '',
    cash_div_tax: 0,
    quantity: 0,
    amount,
    display_amount: amount,
    original_currency: 'CNY',
    status,
    sub_holdings: portfolio_names.map((portfolio_name) => ({
      dividend_id: `${asset_name} ${ex_date} ${portfolio_name}`,
      asset_id: '',
      portfolio_name,
      quantity: 0,
      earned: amount,
      display_earned: amount,
      ratio: 100,
      settled_earned: amount,
      has_recorded: status !== 'unrecorded',
    })),
  }))
