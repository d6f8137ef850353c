import type { DividendHistory, DividendTotals, DividendYear, PastDividend } from '@/api/dividends'
import { round, sum } from '@/api/numbers'
import { formatQuantity } from '@/services/assets/holdingUnits'
import { formatMoney } from '@/utils/format'
import { dividendMoney, perUnitText } from './dividendEvents'

/** The dividends of one asset, in all portfolios or in one. */

/** The portfolios, in the order in which they occur in the history. */
export const portfoliosOf = ({ yearly_groups }: DividendHistory): string[] =>
  [
    ...new Set(
      yearly_groups.flatMap(({ records }) =>
        records.flatMap(({ sub_holdings }) => sub_holdings.map((share) => share.portfolio_name)),
      ),
    ),
  ].filter(Boolean)

/** One portfolio's part of a dividend; undefined if it got none. */
function partOf(record: PastDividend, portfolio: string): PastDividend | undefined {
  const shares = record.sub_holdings.filter((share) => share.portfolio_name === portfolio)
  if (!shares.length) return undefined
  const amount = sum(shares.map(({ earned }) => earned))
  return {
    ...record,
    amount,
    display_amount: sum(shares.map(({ display_earned }) => display_earned)),
    quantity: sum(
      shares.map(({ quantity }) => quantity),
      4,
    ),
    sub_holdings: shares
      .map((share) => ({ ...share, ratio: amount > 0 ? round((share.earned / amount) * 100, 1) : 0 }))
      .sort((one, other) => other.earned - one.earned),
  }
}

/** A portfolio's dividends by year. Without a portfolio, those of all. */
export function yearsOf({ yearly_groups }: DividendHistory, portfolio: string): DividendYear[] {
  if (!portfolio) return yearly_groups
  return yearly_groups
    .map(({ year, records: all }) => {
      const records = all.flatMap((record) => partOf(record, portfolio) ?? [])
      return {
        year,
        records,
        year_count: records.length,
        year_total: sum(records.map(({ amount }) => amount)),
        display_year_total: sum(records.map(({ display_amount }) => display_amount)),
      }
    })
    .filter(({ records }) => records.length)
}

export function totalsOf(history: DividendHistory, portfolio: string, thisYear: string): DividendTotals {
  if (!portfolio) return history.summary
  const records = yearsOf(history, portfolio).flatMap((year) => year.records)
  const ofYear = records.filter(({ ex_date }) => ex_date.startsWith(thisYear))
  return {
    total_earned: sum(records.map(({ amount }) => amount)),
    display_total_earned: sum(records.map(({ display_amount }) => display_amount)),
    this_year_earned: sum(ofYear.map(({ amount }) => amount)),
    display_this_year_earned: sum(ofYear.map(({ display_amount }) => display_amount)),
    total_count: records.length,
  }
}

/**
 * The calculation of a dividend: amount per unit times units. Also shows the total in the user's currency, if the
 * dividend has another currency. Without known units, that is the only total.
 */
export function dividendSum(
  { cash_div_tax, quantity, amount, display_amount, original_currency }: PastDividend,
  { asset_type: type, display_currency }: Pick<DividendHistory, 'asset_type' | 'display_currency'>,
) {
  const shown = dividendMoney({ amount, display: display_amount }, display_currency || 'CNY')
  const total = round(cash_div_tax * quantity, 2)
  const isForeign = Boolean(original_currency && total) && original_currency !== (display_currency || 'CNY')
  return {
    perUnit: perUnitText(cash_div_tax || null, original_currency),
    quantity: quantity ? formatQuantity(quantity, { type }) : '--',
    amount: isForeign ? formatMoney(total, original_currency) : shown,
    worth: isForeign ? shown : '',
  }
}
