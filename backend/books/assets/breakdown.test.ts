import { afterAll, beforeAll, expect, test } from 'vitest'
import type { FlowAnalysis, ProfitHistory, QuoteHistory } from '../../../src/api/assetHistory'
import type { Asset } from '../../../src/api/assets'
import type { EAccountParseResult } from '../../../src/api/imports'
import { round } from '../../../src/api/numbers'
import type { Transaction } from '../../../src/api/trades'
import { ask, closeBackend, openBackend, setDay, signIn } from '../../testBackend'

/** The sample account: funds, stocks, gold, three currencies, sales, dividends in cash and in units. */
let assets: Asset[]

beforeAll(async () => {
  setDay('2026-03-03')
  openBackend({ sampleAccount: true })
  await signIn('13800138000')
  assets = await ask('GET', '/assets/')
})
afterAll(closeBackend)

const byCode = (code: string) => assets.find((asset) => asset.code === code)!
const analysisOf = ({ id }: Asset) => ask<FlowAnalysis>('GET', `/assets/${id}/flow-analysis`)
const cents = (...amounts: unknown[]) =>
  Math.round(amounts.reduce<number>((total, each) => total + Number(each), 0) * 100) / 100
const less = (amount: unknown) => -Number(amount)

test.each([
  ['a fund with a sale', '980201'],
  ['a fund that pays in units', '980301'],
  ['a share through Hong Kong Connect, in CNY', '09812'],
  ['a share in dollars', 'LKSP'],
  ['a share of which half was sold', '609126'],
  ['a share that was sold out', '009077'],
  ['gold', 'AU9999'],
])('every row in the breakdown of %s adds up to the profit on its card', async (_, code) => {
  const asset = byCode(code)
  const { asset: priced, conclusion, composition, cost_methods, available } = await analysisOf(asset)
  const connect = asset.is_hk_connect
  const card = connect ? asset.cumulative_pnl : asset.cumulative_pnl_original
  const { shares, market_value, bought, fee, sold, cash_dividend } = composition!
  const { average_buy: average, diluted } = cost_methods!

  expect(available).toBe(true)
  expect(market_value).toBe(connect ? asset.amount : asset.original_amount)
  expect(round(Number(shares!.held) * Number(priced.book_price), 2)).toBe(market_value)
  expect(conclusion!.cumulative_pnl).toBe(card)
  expect(cents(market_value, less(conclusion!.net_invested))).toBe(card)
  expect(cents(bought, fee, less(sold), less(cash_dividend))).toBe(conclusion!.net_invested)
  expect(cents(diluted!.bought_amount, diluted!.fee_amount, less(sold), less(cash_dividend))).toBe(
    diluted!.cost_basis,
  )
  expect(cents(average!.buy_cost_total, less(average!.sold_cost_basis))).toBe(average!.cost_basis)
  expect(average!.position_pnl).toBe(asset.position_pnl ?? null)
  if (asset.position_pnl === undefined) return
  expect(cents(market_value, less(average!.cost_basis), average!.cash_dividend)).toBe(asset.position_pnl)
})

test("explains why a profit can't be calculated from transactions", async () => {
  const reasons = await Promise.all(
    ['309036', '009068', '980501'].map(async (code) => (await analysisOf(byCode(code))).reason),
  )
  expect(reasons).toEqual(['unsupported_adjustment', 'no_transactions', 'unsupported_money_fund'])
  const sold = await analysisOf(byCode('009077'))
  expect([sold.conclusion!.cumulative_pnl_rate, sold.composition!.shares!.held]).toEqual([null, 0])
})

test('deleting a calibration restores the holding as calculated from its transactions', async () => {
  const before = byCode('980101')
  const path = `/assets/${before.id}`
  await ask('POST', `${path}/align`, { quantity: Number(before.quantity) + 10, market_value: 99999 })
  await ask('POST', `${path}/align`, { original_cost_price: 1.4 })
  const aligned = await ask<Asset>('GET', path)
  expect(aligned).toMatchObject({ original_amount: 99999, original_cost_price: 1.4 })
  expect(aligned.position_pnl).toBe(cents(99999, less(Number(aligned.quantity) * 1.4)))

  const analysis = await analysisOf(before)
  expect(analysis).toMatchObject({
    has_anchor: true,
    before_drop: { quantity: aligned.quantity, position_pnl: aligned.position_pnl },
    after_drop: { quantity: before.quantity, calibration_tx_count: 2 },
  })
  expect(await ask('POST', `${path}/anchors/drop`, {})).toEqual({ dropped_calibration_tx: 2 })
  await ask('POST', `${path}/refresh-price`)
  const { quantity, position_pnl, cumulative_pnl } = before
  expect(await ask('GET', path)).toMatchObject({ quantity, position_pnl, cumulative_pnl })
  await ask('POST', `/assets/${byCode('009068').id}/anchors/drop`, {}, 422)
})

test('the payment of an opening baseline can be edited after the baseline was deleted', async () => {
  const { portfolio_id } = byCode('980101')
  const cash = { portfolio_id, is_custom: true, name: '活期', original_amount: 5000 }
  const { id: linked_asset_id } = await ask<Asset>('POST', '/assets/', cash)
  const held = { portfolio_id, system_asset_id: 'a-980201-otc', quantity: 100, linked_asset_id }
  const { id: asset_id } = await ask<Asset>('POST', '/assets/', held)
  const bought = { type: 'buy', date: '2026-02-26', quantity: 100, original_amount: 150 }
  await ask('POST', '/transactions/', { asset_id, ...bought })
  const payment = async () =>
    (await ask<Transaction[]>('GET', `/transactions/?asset_id=${linked_asset_id}&type=sell`))[0]!
  const { id, original_amount } = await payment()
  await ask('POST', `/assets/${asset_id}/anchors/drop`, {})
  expect(await payment()).toMatchObject({ id, original_amount, linked_role: null })
  await ask('PUT', `/transactions/${id}`, { original_amount: 150 })
  expect(await ask('GET', `/assets/${linked_asset_id}`)).toMatchObject({ original_amount: 4850 })
})

test('confirming switches on the available figures, and says what the others lack', async () => {
  const { id } = byCode('519801')
  await ask('PATCH', `/assets/${id}/profit-display`, { enable_cumulative_pnl: false })
  await ask('PUT', `/assets/${id}/xirr`, { enabled: false })
  const response = await ask('POST', `/assets/${id}/flow-analysis/confirm`, { enable_profit_display: true })
  expect(response).toMatchObject({ opened: ['cum', 'xirr'], skipped: {} })
  expect(await ask('GET', `/assets/${id}`)).toMatchObject({ enable_cumulative_pnl: true, xirr_enabled: true })

  const lacking = byCode('309036')
  await ask('PATCH', `/assets/${lacking.id}/profit-display`, { enable_cost_pnl: false })
  const refused = await ask('PATCH', `/assets/${lacking.id}/profit-display`, { enable_cost_pnl: true })
  expect(refused).toEqual({ success: false })
  expect(await ask('GET', `/assets/${lacking.id}/profit-config`)).toMatchObject({ tx_reason: 'adjusted' })
})

test('the history ends with the figures of the card, and ten years of prices with the current price', async () => {
  const asset = byCode('09812')
  const { series } = await ask<ProfitHistory>('GET', `/assets/${asset.id}/history-pnl`)
  expect(series.at(-1)).toMatchObject({
    quantity: asset.quantity,
    holding_pnl: asset.position_pnl,
    cumulative_pnl: asset.cumulative_pnl,
    daily_pnl: asset.holding_pnl,
    daily_return: expect.closeTo(asset.holding_pnl_rate!, 2) as number,
  })
  const { quotes, caliber } = await ask<QuoteHistory>('GET', `/assets/${asset.id}/history-quotes`)
  const last = asset.original_price
  expect(quotes.at(-1)).toEqual({ date: asset.price_date, price: last, adj_price: last, perf_price: last })
  expect(quotes.length).toBeGreaterThan(2300)
  expect(caliber).toMatchObject({ default: 'qfq', switchable: true })
  const { id, yield_7d } = byCode('980501')
  const yields = await ask<ProfitHistory>('GET', `/assets/${id}/history-pnl`)
  expect(yields.series.at(-1)).toMatchObject({ yield_7d })
})

test('the history of a closed position ends with its sale', async () => {
  const { series } = await ask<ProfitHistory>('GET', `/assets/${byCode('009077').id}/history-pnl`)
  const [held, sold] = series.slice(-2).map(({ quantity }) => quantity)
  expect(held).toBeGreaterThan(0)
  expect(sold).toBe(0)
})

test('refreshing keeps the value that the user typed for a fund without a market price', async () => {
  const table = '基金代码\t基金名称\t份额\t净值\n101234\t邻里混合\t1000\t1.5'
  const file_base64 = Buffer.from(table).toString('base64')
  const parsed = await ask<EAccountParseResult>('POST', '/imports/e_account/parse-base64', { file_base64 })
  const { import_record_id, items } = parsed
  const { portfolio_id } = byCode('980101')
  const confirmed = { import_record_id, items: items.map((item) => ({ ...item, portfolio_id })) }
  await ask('POST', '/imports/e_account/confirm', confirmed)
  const { id } = (await ask<Asset[]>('GET', '/assets/')).find(({ code }) => code === '101234')!
  await ask('POST', `/assets/${id}/align`, { quantity: 1000, market_value: 1800 })
  expect(await ask('POST', `/assets/${id}/refresh-price`)).toMatchObject({ updated: false, amount: 1800 })
})
