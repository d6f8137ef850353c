import type { Asset, DividendMode, DividendPreferenceBatch } from '@/api/assets'
import type { Portfolio } from '@/api/portfolios'

/** The form for setting whether dividends are reinvested, for many holdings at once. */

export interface PreferenceRow {
  id: string
  name: string
  /** The number of holdings with a market price. Dividends of other holdings are unknown. */
  count: number
}

export function preferenceRows(portfolios: Portfolio[], assets: Asset[]): PreferenceRow[] {
  const listed = assets.filter((asset) => !asset.is_custom)
  return portfolios
    .map(({ id, name }) => ({
      id,
      name: name || '未命名组合',
      count: listed.filter((asset) => asset.portfolio_id === id).length,
    }))
    .filter(({ id, count }) => id && count > 0)
}

export interface PreferenceForm {
  dividendMode: DividendMode
  autoRecord: boolean
  overwrites: boolean
}

/** One request for all portfolios, or else one per selected portfolio. */
export function preferenceBatches(
  chosen: PreferenceRow[],
  isAll: boolean,
  { dividendMode, autoRecord, overwrites }: PreferenceForm,
): DividendPreferenceBatch[] {
  const preference = {
    dividend_mode: dividendMode,
    mode: overwrites ? ('overwrite' as const) : ('only_unset' as const),
    ...(autoRecord && { dividend_auto_record: true as const }),
  }
  if (isAll) return [{ scope: 'account', ...preference }]
  return chosen.map(({ id }) => ({ scope: 'portfolio', portfolio_id: id, ...preference }))
}
