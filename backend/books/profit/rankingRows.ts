import type { RankedHolding } from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { mainCurrency, toDisplayCurrency } from '../display'
import { portfolioNames } from '../portfolios/portfolioRecord'
import type { Money } from '../position'

export type RowBuilder = ReturnType<typeof rowBuilder>

/** Creates the rows of holdings for rankings. Amounts of a past day use that day's exchange rates. */
export function rowBuilder(account: Account, date = account.today) {
  const currency = mainCurrency(account)
  const names = portfolioNames(account)
  const inDisplayCurrency = (money: Money, holding: Holding) =>
    toDisplayCurrency(currency, money, holding, date)
  return {
    currency,
    inDisplayCurrency,
    rowOf(holding: Holding, value: Money): RankedHolding {
      const instrument = findInstrument(holding.system_asset_id)
      return {
        id: holding.id,
        name: holding.name,
        alias: holding.alias,
        display_name: instrument?.displayName ?? null,
        code: instrument?.code ?? '',
        portfolio_name: names.get(holding.portfolio_id) ?? '',
        amount: value.cny,
        display_amount: inDisplayCurrency(value, holding),
      }
    },
  }
}

/** Converts a percentage to a fraction, which the profit endpoints return. */
export const toFraction = (percent: number | undefined) =>
  percent === undefined ? null : Math.round(percent * 100) / 10_000

/**
 * Splits rows into gains and losses by the displayed figure. 0 counts as a gain. Rows without the figure for sorting
 * come last.
 */
export function bestAndWorst<Row extends Figures, Figures>(
  rows: Row[],
  { figure, by = figure }: { figure(row: Figures): number | null; by?(row: Figures): number | null },
  limit?: number,
): { profit_top: Row[]; loss_top: Row[] } {
  const rank = (direction: 1 | -1) => {
    const belongs = (value: number | null) => value !== null && (direction > 0 ? value >= 0 : value < 0)
    const key = (row: Row) => direction * (by(row) ?? -direction * Infinity)
    const ranked = rows.filter((row) => belongs(figure(row)))
    return ranked.sort((one, other) => key(other) - key(one)).slice(0, limit)
  }
  return { profit_top: rank(1), loss_top: rank(-1) }
}
