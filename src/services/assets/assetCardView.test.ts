import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import {
  cardTags,
  clearedFacts,
  codeFacts,
  cumulativeRow,
  dailyRow,
  detailItems,
  displayValueText,
  earnsInterest,
  marketValueText,
  positionRow,
  profitSection,
  profitStrip,
  xirrText,
  type CardPreferences,
} from './assetCardView'

const smart: CardPreferences = {
  profitDisplayDensity: 'smart',
  showSystemTagsOnCard: true,
  showXirrUnavailable: true,
}
const full: CardPreferences = { ...smart, profitDisplayDensity: 'full' }
const minimal: CardPreferences = { ...smart, profitDisplayDensity: 'minimal' }

const holding = (change: Partial<Asset> = {}): Asset => ({
  id: 'a1',
  portfolio_id: 'p1',
  name: '稳健成长混合',
  code: '000001',
  type: 'fund',
  market: 'a',
  quantity: 100,
  amount: 120,
  price: 1.2,
  price_date: '2026-03-02',
  original_price: 1.2,
  original_currency: 'CNY',
  exchange_rate: 1,
  holding_pnl: 1.5,
  holding_pnl_rate: 1.27,
  has_cost: true,
  cost_price_status: 'estimated',
  original_cost_price: 1,
  position_pnl: 20,
  position_pnl_cny: 20,
  position_pnl_rate: 20,
  cumulative_pnl: 20,
  cumulative_pnl_status: 'estimated',
  ...change,
})
const dollars = { original_currency: 'USD', exchange_rate: 7, original_amount: 100, amount: 700 }
const connect = {
  original_currency: 'HKD',
  exchange_rate: 0.9,
  is_hk_connect: true,
  original_amount: 100,
  amount: 90,
}
const deposit = { is_custom: true, code: '', quantity: 0, type: 'cash', original_amount: 500, amount: 500 }
const moneyFund = { invest_type: '货币型-普通货币', yield_per_10k: 0.5, yield_7d: 2.1 }

test.each<[string, Partial<Asset>, string, string]>([
  ['a domestic holding', {}, '¥120.00', ''],
  ['a foreign one', { ...dollars, display_currency: 'CNY', display_amount: 700 }, '$100.00', '≈ ¥700.00'],
  ['a foreign one without its own amount', { ...dollars, original_amount: null }, '$100.00', '≈ ¥700.00'],
  [
    'one whose rate is missing too',
    { ...dollars, original_amount: null, exchange_rate: null },
    '¥700.00',
    '≈ ¥700.00',
  ],
  ['through Hong Kong Connect', connect, '¥90.00', ''],
  ['with totals in dollars', { display_currency: 'USD', display_amount: 17.1 }, '¥120.00', '≈ $17.10'],
])('%s is worth %s', (_, asset, worth, displayed) => {
  expect([marketValueText(holding(asset)), displayValueText(holding(asset))]).toEqual([worth, displayed])
})

const words = (asset: Partial<Asset>) =>
  detailItems(holding(asset)).map((item) => `${item.label} ${item.text}`)
test('shows the details that matter for each type of holding', () => {
  expect(words({})).toEqual(['份额 100.00', '成本价 ¥1.00', '最新价 ¥1.20', '组合占比 0.0%'])
  expect(words({ cost_price_status: 'running' })[1]).toBe('成本价 计算中')
  expect(words({ cost_price_status: 'need_calibration' })[1]).toBe('成本价 去校准')
  expect(words({ cost_price_status: 'need_calibration', quantity: 0 })[1]).toBe('成本价 --')
  expect(words(moneyFund)).toEqual(['份额 100.00', '万份收益 0.5000', '七日年化 2.1000%', '组合占比 0.0%'])
  expect(words(deposit)).toEqual([])
  expect(
    words({ ...deposit, interest_enabled: true, annual_rate: 0.0275, custom_maturity_date: '2028-01-01' }),
  ).toEqual(['到期 2028-01-01', '年利率 2.75%'])
})

test('a deposit earns interest until it ends', () => {
  const earns = (end?: string) =>
    earnsInterest(holding({ ...deposit, interest_enabled: true, custom_maturity_date: end }))
  expect([earns(), earns('2099-01-01'), earns('2020-01-01')]).toEqual([true, true, false])
})

test('each amount in the profit rows has its own currency symbol', () => {
  expect(dailyRow(holding({ ...dollars, holding_pnl_original: 5, holding_pnl: 35 }), smart)?.text).toBe(
    '+$5.00',
  )
  expect(dailyRow(holding({ ...dollars, holding_pnl: 35 }), smart)?.text).toBe('+¥35.00')
  expect(dailyRow(holding({ ...connect, holding_pnl_original: 5, holding_pnl: -4.5 }), smart)).toMatchObject({
    text: '-¥4.50',
    tone: 'down',
  })
  const position = { ...dollars, position_currency: 'USD', position_pnl: null, position_pnl_cny: 70 }
  expect(positionRow(holding(position), smart)?.text).toBe('+¥70.00')
})

test('shows a status only if it says more than the figure', () => {
  const anchored = { cost_price_last_anchor_date: '2026-03-05' }
  expect(
    positionRow(holding({ cost_price_status: 'calibrated', ...anchored }), smart)?.status,
  ).toBeUndefined()
  const unrated = { cost_price_status: 'calibrated', position_pnl_rate: null, ...anchored } as const
  expect(positionRow(holding(unrated), smart)?.status?.text).toBe('已校准(03-05)')
  expect(cumulativeRow(holding({ cumulative_pnl_status: 'blocked' }), smart)?.status?.text).toBe('待校准')
})

test('relates cumulative profit to the money paid in, until that has been recovered', () => {
  const rate = (amount: number, profit: number) =>
    cumulativeRow(holding({ amount, cumulative_pnl: profit }), smart)?.rate?.text
  expect([rate(120, 20), rate(80, -20), rate(100, 120)]).toEqual(['+20.00%', '-20.00%', '已回本'])
})

const rowKeys = (asset: Partial<Asset>, preferences = smart) =>
  profitSection(holding(asset), preferences)?.rows.map((row) => row.key)
test('shows rows by type of holding and chosen density', () => {
  expect(rowKeys({})).toEqual(['daily', 'position', 'cumulative'])
  expect(rowKeys({}, minimal)).toEqual([])
  expect(rowKeys({ quantity: 0 })).toEqual(['cumulative'])
  expect(rowKeys({ has_cost: false, holding_pnl: null, cumulative_pnl_status: null })).toEqual([])
  expect(rowKeys({ has_cost: false, holding_pnl: null }, full)).toEqual(['daily', 'position', 'cumulative'])
  expect(rowKeys(moneyFund)).toEqual(['daily'])
  expect(rowKeys(deposit)).toBeUndefined()
  expect(rowKeys({ ...deposit, interest_enabled: true, cumulative_interest_original: 3 })).toEqual([
    'daily',
    'interest',
  ])
})

test('shows an annualised return, or why there is none', () => {
  const text = (asset: Partial<Asset>, preferences = smart) => xirrText(holding(asset), preferences)?.text
  expect(text({ xirr_enabled: true, xirr: 8.123 })).toBe('+8.12%')
  expect(text({ xirr_enabled: true })).toBe('暂不可算')
  expect(text({ xirr_enabled: true }, { ...smart, showXirrUnavailable: false })).toBeUndefined()
  expect([text({}), text({}, full), text(moneyFund, full)]).toEqual([undefined, '--', undefined])
})

test('shows the same on one line of a compact card', () => {
  expect(profitStrip(holding(), smart)).toMatchObject({
    daily: { label: '每日', text: '+¥1.50', note: '(+1.27%)' },
    position: { text: '+¥20.00', note: '(+20.00%)' },
  })
  expect(profitStrip(holding({ cost_price_status: 'failed' }), smart)?.position?.status?.text).toBe(
    '重算失败',
  )
  expect(profitStrip(holding({ cost_price_status: 'blocked' }), smart)?.position?.guide?.kind).toBe(
    'calibrate',
  )
  expect(profitStrip(holding({ enable_cost_pnl: false }), smart)?.position?.guide?.kind).toBe('enable')
  expect(
    codeFacts({ ...holding({ ...deposit, custom_maturity_date: '2028-01-01' }), ratioStr: '5.0%' }, true),
  ).toEqual(['到期 2028-01-01', '组合占比 5.0%'])
})

test('shows the history of a closed position', () => {
  const closed = {
    is_cleared: true,
    cleared_date: '2025-11-03',
    cleared_holding_days: 400,
    cumulative_pnl: -20,
  }
  expect(clearedFacts(holding(closed), smart)).toMatchObject({
    history: '2025-11-03 清仓 · 持有 1 年 1 个月',
    cumulative: { text: '-¥20.00', tone: 'down' },
  })
})

test("shows at most three of the user's tags", () => {
  const tag = (id: string, is_system = false) => ({ id, tag_id: id, value: id, is_system })
  const tags_detail = [tag('s', true), tag('a'), tag('b'), tag('c'), tag('d')]
  expect(cardTags(holding({ tags_detail }), smart)).toMatchObject({
    tags: [{ id: 'a' }, { id: 'b' }, { id: 'c' }],
    more: 1,
  })
  expect(cardTags(holding({ tags_detail }), { ...smart, showSystemTagsOnCard: false })).toEqual({
    tags: [],
    more: 0,
  })
})
