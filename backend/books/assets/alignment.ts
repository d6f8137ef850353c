import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readNumber, type Body } from '../../input/body'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import { touch } from '../holding'
import { keepDividends } from '../trades/editing'

/** Sets quantity, cost or profit of a listed holding to the user's figures as of today. */
export function alignHolding(account: Account, holding: Holding, body: Body): { id: string } {
  const { book, clock, today } = account
  const instrument = findInstrument(holding.system_asset_id) ?? fail(422, '自定义资产请通过「修正」更新金额')
  const quantity = readNumber(body.quantity, '份额')
  const cost = readNumber(body.original_cost_price, '单位成本')
  const profit = readNumber(body.cumulative_pnl_original, '累计收益')
  if (quantity === undefined && cost === undefined && profit === undefined) fail(422, '请填写要校准的数据')
  if (quantity !== undefined && quantity < 0) fail(422, '请输入有效份额')
  if (cost !== undefined && cost < 0) fail(422, '成本价不能小于 0')
  if (quantity === undefined && isMoneyMarketFund(instrument)) fail(422, '货币基金只需校准份额')
  const before = book.valuation(holding)
  if (cost !== undefined && !before.quantity) fail(422, '已清仓，无需维护持仓成本')
  const held = quantity ?? before.quantity
  const value = readNumber(body.market_value, '市值')
  if (value !== undefined && value < 0) fail(422, '请输入有效市值')
  const marketPrice = before.quote!.price
  const typed = value && !isMoneyMarketFund(instrument) ? typedPrice(value, held, marketPrice) : undefined
  const price = typed ?? marketPrice
  const rate = exchangeRate(holding.original_currency, today)
  const id = account.newId()
  // Without recorded units, it is unknown how many were held before.
  if (quantity !== undefined && !before.quantity) keepDividends(account, holding.id)
  book.saveEntry({
    id,
    asset_id: holding.id,
    portfolio_id: holding.portfolio_id,
    date: today,
    type: 'calibration',
    sub_type: 'align',
    quantity: quantity ?? null,
    original_amount: round(held * price, 2),
    amount: round(held * price * rate, 2),
    original_price: price,
    has_typed_price: typed !== undefined,
    price: price * rate,
    exchange_rate: rate,
    original_currency: holding.original_currency,
    settlement_currency: holding.is_hk_connect ? 'CNY' : null,
    original_cost_price: cost ?? null,
    cumulative_pnl_original: profit ?? null,
    remark: '',
    create_time: clock.now().toISOString(),
  })
  touch(account, holding.id, {
    // Users who state a figure want to see it.
    enable_cost_pnl: holding.enable_cost_pnl || cost !== undefined,
    enable_cumulative_pnl: holding.enable_cumulative_pnl || profit !== undefined,
  })
  return { id }
}

/**
 * Returns a price if the typed value doesn't match the market price, e.g. because the user's broker has no new price
 * yet.
 */
function typedPrice(value: number, quantity: number, price: number): number | undefined {
  const market = quantity * price
  const isMarket = Math.abs(value - market) <= 0.01 + market * 1e-5
  return quantity && !isMarket ? priceFor(value, quantity) : undefined
}

/** The price with the fewest decimals that results in this value. */
function priceFor(value: number, quantity: number): number {
  let decimals = 4
  const price = () => round(value / quantity, decimals)
  while (decimals < 10 && round(quantity * price(), 2) !== round(value, 2)) decimals++
  return price()
}
