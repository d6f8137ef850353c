import type { FlowAnalysis } from '@/api/assetHistory'
import { signClass, type SignClass } from '@/utils/figures'
import { monthDayOf } from '@/utils/format'
import { amountText, countText, priceText, quantityText, signedText, unitCostText } from './breakdown'

/** One line of a calculation: an addend, or with `sum` the result. */
export interface CalculationRow {
  label: string
  /** The number of transactions included. */
  count?: string
  text: string
  tone?: SignClass
  sum?: boolean
}

const row = (label: string, text: string, more: Partial<CalculationRow> = {}): CalculationRow => ({
  label,
  text,
  ...more,
})
const signed = (sign: '+' | '−', value: Parameters<typeof amountText>[0]) => {
  const text = amountText(value)
  return text === '--' ? text : `${sign} ${text}`
}

/** The calculation of each profit figure from the transactions, line by line. */
export function calculations({ asset, conclusion, composition, cost_methods }: FlowAnalysis) {
  const parts = composition ?? {}
  const average = cost_methods?.average_buy ?? {}
  const diluted = cost_methods?.diluted ?? {}
  const units = (value: Parameters<typeof quantityText>[0]) => quantityText(value, asset.type)
  return {
    value: [
      row('持有份额', units(parts.shares?.held)),
      row(`× 最新价（${monthDayOf(asset.price_date) || '--'}）`, priceText(asset.book_price)),
      row('= 持仓市值', amountText(parts.market_value), { sum: true }),
    ],
    invested: [
      row('累计买入', signed('+', parts.bought), { count: countText(parts.bought_count) }),
      row('交易费用', signed('+', parts.fee), { count: countText(parts.fee_count) }),
      row('累计卖出', signed('−', parts.sold), { count: countText(parts.sold_count) }),
      row('现金分红', signed('−', parts.cash_dividend), { count: countText(parts.dividend_count) }),
      row('= 净投入', amountText(conclusion?.net_invested), { sum: true }),
    ],
    basis: [
      row('累计买入金额（含费用）', amountText(average.buy_cost_total)),
      row('卖出份额的成本', signed('−', average.sold_cost_basis)),
      row('= 成本基数', amountText(average.cost_basis), { sum: true }),
    ],
    unit: [
      row('成本基数', amountText(average.cost_basis)),
      row('持有份额', units(average.held_quantity)),
      row('= 持仓成本价', unitCostText(average.unit_cost), { sum: true }),
    ],
    position: [
      row('持仓市值', amountText(parts.market_value)),
      row('成本基数', signed('−', average.cost_basis)),
      row('累计现金分红', signed('+', average.cash_dividend)),
      row('= 当前持仓收益', signedText(average.position_pnl), {
        sum: true,
        tone: signClass(average.position_pnl),
      }),
    ],
    /** Explains why the cash dividends differ from those in the calculation above. */
    dividendNote:
      average.cash_dividend === parts.cash_dividend ? undefined : '这里的现金分红只算仍持有的份额分到的。',
    diluted: [
      row('累计买入', signed('+', diluted.bought_amount)),
      row('交易费用', signed('+', diluted.fee_amount)),
      row('累计卖出', signed('−', diluted.sold_amount)),
      row('现金分红', signed('−', diluted.cash_dividend)),
      row('= 净投入', amountText(diluted.cost_basis), { sum: true }),
      row('持有份额', units(diluted.held_quantity)),
      row('= 保本价', unitCostText(diluted.unit_cost), { sum: true }),
    ],
  }
}
