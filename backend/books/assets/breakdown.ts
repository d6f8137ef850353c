import type { DropFigures, FlowAnalysis } from '../../../src/api/assetHistory'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { settlementCurrency } from '../display'
import { isBaseline, isOpeningBaseline } from '../entryEffects'
import { touch } from '../holding'
import { requirePortfolio } from '../portfolios/portfolioRecord'
import { rateOf } from '../rates'
import { releaseCounterpart } from '../trades/editing'
import { valueHolding, type Valuation } from '../valuation'
import { allFigures, heldDays, withAllFigures } from './profitSettings'

const reasons = {
  no_transactions: '这笔资产还没有买入记录。',
  unsupported_custom_asset: '自定义资产的收益由你手动维护，没有可以拆解的交易。',
  unsupported_money_fund: '货币基金的收益通过万份收益体现，不需要拆解成本。',
  unsupported_adjustment: '持仓被手动调整过份额，调整的部分没有对应的资金流水，收益无法从交易记录算出。',
  amounts_only: '有交易只记录了日期和金额。补全它们的价格和份额后，就能看到完整的收益分析。',
  sold_too_much: '有一次卖出的份额比之前买入的多，说明有买入没有记录。补全后就能看到完整的收益分析。',
  missing_buys: '当前持仓中有一部分没有对应的买入记录。补全后就能看到完整的收益分析。',
  missing_sales: '按交易记录算出的份额比当前持仓多，说明有卖出没有记录。补全后就能看到完整的收益分析。',
}

/**
 * Why the profit can't be explained by the transactions; undefined if it can. `after`: the figures calculated without
 * baselines.
 */
function reasonUnexplained(
  holding: Holding,
  { entries, flows }: Record<'entries' | 'flows', Entry[]>,
  { before, after }: Record<'before' | 'after', Valuation>,
): keyof typeof reasons | undefined {
  const instrument = findInstrument(holding.system_asset_id)
  if (!instrument) return 'unsupported_custom_asset'
  if (isMoneyMarketFund(instrument)) return 'unsupported_money_fund'
  if (!flows.some(({ type }) => type === 'buy')) return 'no_transactions'
  if (flows.some(({ type }) => type === 'adjustment')) return 'unsupported_adjustment'
  if (flows.some((entry) => entry.is_simple)) return 'amounts_only'
  if (after.missing) return 'sold_too_much'
  const isWhole = Math.abs(after.quantity - before.quantity) <= before.quantity * 0.01
  if (isWhole || !entries.some(isOpeningBaseline)) return undefined
  return after.quantity > before.quantity ? 'missing_sales' : 'missing_buys'
}

/**
 * Explains the profit of a holding by its transactions alone, without the user's baselines. The parts add up to the
 * cent.
 */
export function flowAnalysis(account: Account, holding: Holding): FlowAnalysis {
  const { book, today } = account
  const instrument = findInstrument(holding.system_asset_id)
  const entries = book.entries(holding.id).filter(({ date }) => date <= today)
  const flows = entries.filter((entry) => !isBaseline(entry))
  const before = allFigures(account, holding)
  const after = valueHolding(withAllFigures(holding), flows, today)
  const book_currency = settlementCurrency(holding)
  const reason = reasonUnexplained(holding, { entries, flows }, { before, after })
  const hasAnchor = entries.some(isBaseline)
  const price = before.quote?.price
  const analysis: FlowAnalysis = {
    asset: {
      name: book.nameOf(holding),
      code: instrument?.code ?? '',
      portfolio_name: requirePortfolio(account, holding.portfolio_id).name,
      type: instrument?.type,
      book_currency,
      quote_currency: holding.original_currency,
      // The page multiplies this price by the quantity. With fewer decimals, the result would differ from the value.
      book_price: price === undefined ? null : holding.is_hk_connect ? round(price * before.rate, 6) : price,
      price_date: before.quote?.date ?? null,
    },
    available: !reason,
    reason: reason ?? null,
    reason_text: reason ? reasons[reason] : null,
    confirmed_at: holding.flows_confirmed_at ?? null,
    profit_switches: profitSwitches(holding, before),
    has_anchor: hasAnchor,
  }
  if (reason) return analysis
  return {
    ...analysis,
    before_drop: hasAnchor ? dropFigures(holding, before) : null,
    after_drop: hasAnchor
      ? {
          ...dropFigures(holding, after),
          dividend_from_anchor: 0,
          calibration_tx_count: entries.filter(isBaseline).length,
        }
      : null,
    ...explain(holding, flows, after, today),
  }
}

const settledKey = (holding: Holding) => (holding.is_hk_connect ? 'cny' : 'own')

function dropFigures(holding: Holding, figures: Valuation): DropFigures {
  const key = settledKey(holding)
  return {
    quantity: figures.quantity,
    market_value: figures.value[key],
    cost_price: figures.unitCost?.own ?? null,
    position_pnl: figures.position?.[key] ?? null,
    cumulative_pnl: figures.cumulative?.[key] ?? null,
  }
}

/** Returns the profit and its parts. Rounding differences are added to the largest part, the purchases. */
function explain(holding: Holding, flows: Entry[], figures: Valuation, today: string): Partial<FlowAnalysis> {
  const key = settledKey(holding)
  const amountOf = (entry: Entry) => (key === 'cny' ? entry.amount : entry.original_amount) ?? 0
  const feeOf = (entry: Entry) => (key === 'cny' ? entry.fee : entry.original_fee) ?? 0
  const buys = flows.filter(({ type }) => type === 'buy')
  const sales = flows.filter(({ type }) => type === 'sell')
  const dividends = flows.filter(({ type, sub_type }) => type === 'dividend' && sub_type !== 'reinvest')
  const paying = [...buys, ...sales, ...dividends].filter((entry) => feeOf(entry) > 0)
  const held = figures.quantity
  const value = figures.value[key]
  const profit = figures.cumulative?.[key] ?? 0
  const invested = round(value - profit, 2)
  const sold = sum(sales.map(amountOf))
  const received = sum(dividends.map(amountOf))
  const fee = sum(paying.map(feeOf))
  const bought = round(invested - fee + sold + received, 2)

  const cost = figures.cost?.[key] ?? 0
  const position = figures.position?.[key]
  const paid = round(bought + sum(buys.map(feeOf)), 2)
  const days = heldDays(figures, today)
  const toFraction = (percent: number | undefined) => (percent === undefined ? null : round(percent / 100, 4))
  return {
    conclusion: {
      cumulative_pnl: profit,
      // After a sale of all units, there is no investment to which the profit could be compared.
      cumulative_pnl_rate: held > 0 ? toFraction(rateOf(profit, invested)) : null,
      net_invested: invested,
    },
    composition: {
      market_value: value,
      shares: { held },
      bought,
      fee,
      sold,
      cash_dividend: received,
      bought_count: buys.length,
      fee_count: paying.length,
      sold_count: sales.length,
      dividend_count: dividends.length,
    },
    efficiency: {
      annualized: toFraction(figures.annualReturn?.()),
      annualized_unavailable_reason:
        figures.annualReturn?.() !== undefined
          ? null
          : (days ?? 0) < 365
            ? 'holding_less_than_one_year'
            : 'insufficient_cashflows',
      annualized_holding_days: days,
    },
    cost_methods: {
      average_buy: {
        buy_cost_total: paid,
        sold_cost_basis: round(paid - cost, 2),
        cost_basis: cost,
        held_quantity: held,
        unit_cost: figures.unitCost?.[key] ?? null,
        cash_dividend: position === undefined ? 0 : round(position - value + cost, 2),
        position_pnl: position ?? null,
        rate: toFraction(rateOf(position, cost)),
      },
      diluted: {
        bought_amount: bought,
        fee_amount: fee,
        sold_amount: sold,
        cash_dividend: received,
        cost_basis: invested,
        held_quantity: held,
        unit_cost: held > 0 ? round(invested / held, 4) : null,
      },
    },
  }
}

function profitSwitches(holding: Holding, figures: Valuation): NonNullable<FlowAnalysis['profit_switches']> {
  const row = (key: string, enabled: boolean, figure: unknown, unavailable_reason: string) => ({
    key,
    enabled,
    ready: figure !== undefined,
    unavailable_reason: figure === undefined ? unavailable_reason : null,
  })
  return [
    row('cost', holding.enable_cost_pnl, figures.position, figures.cleared ? '已清仓' : '缺少成本'),
    row('cum', holding.enable_cumulative_pnl, figures.cumulative, '交易记录不完整'),
    row(
      'xirr',
      holding.xirr_enabled,
      figures.annualReturn?.(),
      figures.flows ? '持有满一年后可开启' : '交易记录不完整',
    ),
  ]
}

/**
 * Stores that the user confirmed that no transaction is missing. With `opens`, also switches on the profit figures that
 * can be calculated.
 */
export function confirmRecords(account: Account, holding: Holding, opens: boolean) {
  const confirmed_at = account.clock.now().toISOString()
  const off = profitSwitches(holding, allFigures(account, holding)).filter(({ enabled }) => !enabled)
  const switchedOn = opens ? off.filter(({ ready }) => ready).map(({ key }) => key) : []
  account.book.saveHolding({
    ...holding,
    flows_confirmed_at: confirmed_at,
    enable_cost_pnl: holding.enable_cost_pnl || switchedOn.includes('cost'),
    enable_cumulative_pnl: holding.enable_cumulative_pnl || switchedOn.includes('cum'),
    xirr_enabled: holding.xirr_enabled || switchedOn.includes('xirr'),
  })
  const skipped = off.filter(({ key }) => opens && !switchedOn.includes(key))
  return {
    confirmed_at,
    opened: switchedOn,
    skipped: Object.fromEntries(skipped.map(({ key, unavailable_reason }) => [key, unavailable_reason])),
  }
}

/**
 * Deletes the baselines, so that the figures are calculated from the transactions. Throws if these are incomplete. The
 * payment for an opening baseline stays.
 */
export function dropBaselines(account: Account, holding: Holding): number {
  const { available, reason_text } = flowAnalysis(account, holding)
  if (!available) fail(422, reason_text ?? '交易记录不完整，不能删除校准基准')
  const baselines = account.book.entries(holding.id).filter(isBaseline)
  for (const baseline of baselines) {
    releaseCounterpart(account, baseline)
    account.book.removeEntry(baseline.id)
  }
  touch(account, holding.id)
  return baselines.length
}
