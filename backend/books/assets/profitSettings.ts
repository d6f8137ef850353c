import type { ProfitConfig, XirrConfig } from '../../../src/api/assetHistory'
import { daysBetween } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { isBaseline } from '../entryEffects'
import { valueHolding, type Valuation } from '../valuation'

/** The holding with all profit figures switched on, to calculate those that the user has switched off. */
export const withAllFigures = (holding: Holding): Holding => ({
  ...holding,
  enable_cost_pnl: true,
  enable_cumulative_pnl: true,
})

export const allFigures = ({ book, today }: Account, holding: Holding): Valuation =>
  valueHolding(withAllFigures(holding), book.entries(holding.id), today)

type Gap = Pick<ProfitConfig, 'tx_reason' | 'tx_missing_qty'>

/** Why cost and profit can't be calculated from the entries. */
function missingData(holding: Holding, entries: Entry[], held: number, today: string): Gap {
  if (!entries.length) return { tx_reason: 'empty' }
  if (entries.some(({ type }) => type === 'adjustment')) return { tx_reason: 'adjusted' }
  const traded = entries.filter((entry) => !isBaseline(entry))
  if (!traded.some(({ type }) => type === 'buy')) return { tx_reason: 'snapshot_only' }
  // If an entry lacks its units, or a sale is missing, recording another purchase wouldn't help.
  if (traded.some(({ is_simple }) => is_simple)) return { tx_reason: null }
  const { quantity, missing: oversold } = valueHolding(holding, traded, today)
  const missing = round(held - quantity, 4)
  if (missing <= 0 && !oversold) return { tx_reason: null }
  return { tx_reason: 'missing_buys', tx_missing_qty: missing > 0 ? missing : null }
}

export function profitConfig(account: Account, holding: Holding): ProfitConfig {
  const { book, today } = account
  const entries = book.entries(holding.id).filter(({ date }) => date <= today)
  const figures = allFigures(account, holding)
  const isCustom = !holding.system_asset_id
  const knowsCost = isCustom || figures.cleared || figures.position !== undefined
  const knowsProfit = isCustom || figures.cumulative !== undefined
  const gap = knowsCost && knowsProfit ? undefined : missingData(holding, entries, figures.quantity, today)
  const status = (isKnown: boolean) =>
    isKnown ? 'ready' : gap?.tx_reason === 'adjusted' || gap?.tx_missing_qty ? 'incomplete' : 'no_data'
  return {
    cost_status: status(knowsCost),
    cum_status: status(knowsProfit),
    cost_recalcable: knowsCost,
    cum_recalcable: knowsProfit,
    tx_reason: gap?.tx_reason ?? null,
    tx_missing_qty: gap?.tx_missing_qty ?? null,
  }
}

/** The number of days from the first entry until today or, for a closed position, until the last sale. */
export function heldDays({ firstDate, clearedDate, cleared }: Valuation, today: string): number | null {
  if (!firstDate) return null
  return Math.max(0, daysBetween(firstDate, (cleared && clearedDate) || today))
}

export function xirrConfig({ book, today }: Account, holding: Holding): XirrConfig {
  const figures = book.valuation(holding)
  const traded = book.entries(holding.id).filter((entry) => entry.date <= today && !isBaseline(entry))
  const days = heldDays(figures, today)
  const status = () => {
    if (!traded.length) return 'no_transaction'
    if (days !== null && days < 365) return 'not_eligible'
    return figures.annualReturn?.() === undefined ? 'incomplete' : 'ready'
  }
  return {
    asset_id: holding.id,
    xirr_enabled: holding.xirr_enabled,
    xirr: holding.xirr_enabled ? (figures.annualReturn?.() ?? null) : null,
    tx_count: traded.length,
    first_tx_date: traded[0]?.date ?? null,
    last_tx_date: traded.at(-1)?.date ?? null,
    holding_days: days,
    status: status(),
  }
}
