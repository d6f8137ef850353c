import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Asset } from '../../src/api/assets'
import type { AssetCashLink, CashAccount, CashSummary } from '../../src/api/cash'
import type { HomeStats, HomeTrendResponse } from '../../src/api/home'
import type { Portfolio, PortfolioDayHolding, PortfolioXirrConfig } from '../../src/api/portfolios'
import type { DailyProfitDetail } from '../../src/api/profitRanks'
import type { Transaction, TransactionPreviewResult, TransactionSaved } from '../../src/api/trades'
import { ask, closeBackend, openBackend, setDay, signIn } from '../testBackend'

const today = '2026-03-03'

const cents = (amounts: (number | null | undefined)[]) =>
  Math.round(amounts.reduce<number>((sum, amount) => sum + (amount ?? 0), 0) * 100) / 100

beforeAll(() => {
  setDay(today)
  openBackend({ sampleAccount: true })
})
afterAll(closeBackend)

test('home, portfolio list, portfolio and holdings of the sample account agree to the cent', async () => {
  await signIn('13800138000')
  for (const currency of ['CNY', 'USD']) {
    await ask('POST', '/settings/', { key: 'display_main_currency', value: currency })
    const home = await ask<HomeStats>('GET', '/assets/home-stats')
    const page = `/analysis/profit/daily-detail?date=${home.systemEffectiveDate}`
    const { asset_breakdown: ranked } = await ask<DailyProfitDetail>('GET', page)
    const ofDay = [...ranked.profit_top, ...ranked.loss_top]
    const portfolios = await ask<Portfolio[]>('GET', '/portfolios/')
    const all = await ask<Asset[]>('GET', '/assets/')
    const { accounts } = await ask<CashSummary>('GET', '/cash/summary')
    const cash = cents((home.distribution ?? []).map(({ name, value }) => (name === '现金账户' ? value : 0)))
    expect(cash).toBeGreaterThan(40_000)
    expect(portfolios).toHaveLength(4)
    expect(all.length).toBeGreaterThan(35)

    for (const portfolio of portfolios) {
      expect(await ask('GET', `/portfolios/${portfolio.id}`)).toEqual(portfolio)
      const held = await ask<Asset[]>('GET', `/assets/?portfolio_id=${portfolio.id}`)
      expect(cents(held.map((asset) => asset.amount))).toBe(portfolio.total_amount)
      const rows = ofDay.filter(({ id }) => held.some((asset) => asset.id === id))
      expect(cents(rows.map(({ pnl }) => Number(pnl)))).toBe(portfolio.holding_pnl ?? 0)
      expect(cents(held.map((asset) => asset.position_pnl_cny))).toBe(portfolio.position_pnl ?? 0)
      expect(cents(held.map((asset) => asset.cumulative_pnl))).toBe(portfolio.cumulative_pnl ?? 0)
      expect(cents(held.filter((asset) => asset.is_custom).map((asset) => asset.holding_pnl))).toBe(
        portfolio.deposit_interest,
      )
      for (const asset of held.slice(0, 3)) expect(await ask('GET', `/assets/${asset.id}`)).toEqual(asset)
    }
    expect(home.displayCurrency).toBe(currency)
    expect(cents([...portfolios.map((one) => one.total_amount), cash])).toBe(home.totalAssets)
    const shown = [...all.map((asset) => asset.display_amount), ...accounts.map((one) => one.display_balance)]
    expect(cents(shown)).toBe(home.displayTotalAssets)
    expect(cents(portfolios.map((one) => one.holding_pnl))).toBe(home.holdingPnl)
    expect(cents(portfolios.map((one) => one.position_pnl))).toBe(home.positionPnl)
    expect(cents(portfolios.map((one) => one.cumulative_pnl))).toBe(home.cumulativePnl)
    expect(cents([...(home.allRankAssets ?? []).map((asset) => asset.amount), cash])).toBe(home.totalAssets)
    const trend = await ask<{ series: { data: number[] }[] }>('GET', '/assets/trend?time_range=1y')
    expect(trend.series[0]!.data.at(-1)).toBe(home.totalAssets)
  }
})

test("a holding has the user's preferred name in all lists", async () => {
  await signIn('13800138000')
  const [share] = (await ask<Asset[]>('GET', '/assets/')).filter(({ display_name }) => display_name)
  const { id, portfolio_id, display_name, name } = share!
  await ask('PUT', `/assets/${id}`, { xirr_enabled: false })
  for (const [value, expected] of [
    [true, display_name],
    [false, name],
  ]) {
    await ask('POST', '/settings/', { key: 'us_asset_display_name_enabled', value })
    const records = `/transactions/portfolio-records?portfolio_id=${portfolio_id}&asset_id=${id}`
    const { items } = await ask<{ items: Transaction[] }>('GET', records)
    const day = `/portfolios/${portfolio_id}/history/details?date=${today}`
    const held = await ask<PortfolioDayHolding[]>('GET', day)
    const returns = `/portfolios/${portfolio_id}/xirr-config`
    const { unenabled_assets: off } = await ask<PortfolioXirrConfig>('GET', returns)
    expect([
      items[0]?.asset_name,
      held.find((one) => one.id === id)?.assetName,
      off.find(({ asset_id }) => asset_id === id)?.name,
    ]).toEqual([expected, expected, expected])
  }
})

interface Holder {
  portfolio: string
  fund: Asset
  share: Asset
  deposit: Asset
}

async function openAccount(phone: string): Promise<Holder> {
  await signIn(phone)
  const { id: portfolio } = await ask<Portfolio>('POST', '/portfolios/', { name: '测试' })
  const listed = (system_asset_id: string, more: object) =>
    ask<Asset>('POST', '/assets/', { portfolio_id: portfolio, system_asset_id, ...more })
  const first = { add_mode: 'transaction', first_tx_date: '2025-06-10', first_tx_fee: 1 }
  return {
    portfolio,
    fund: await listed('a-980101-otc', { ...first, first_tx_price: 1.5, first_tx_quantity: 1000 }),
    share: await listed('us-lksp', { ...first, first_tx_price: 200, first_tx_quantity: 10 }),
    deposit: await ask<Asset>('POST', '/assets/', {
      portfolio_id: portfolio,
      is_custom: true,
      name: '活期',
      original_amount: 5000,
    }),
  }
}

const trade = (asset: Asset, more: object) => ({
  asset_id: asset.id,
  portfolio_id: asset.portfolio_id,
  date: '2026-02-26',
  type: 'buy',
  original_currency: asset.original_currency,
  exchange_rate: asset.exchange_rate,
  ...more,
})

let phones = 0
let holder: Holder
beforeEach(async () => {
  holder = await openAccount(`1390000${String(1000 + ++phones)}`)
})

test('a preview shows exactly what is then saved', async () => {
  const { fund, share, deposit } = holder
  const rate = 7.05
  const payloads = [
    trade(fund, { quantity: 333.33, original_amount: 501.2, original_fee: 1.2, original_price: 1.5 }),
    trade(fund, { type: 'sell', quantity: 400, original_amount: 612.4, original_fee: 3.06 }),
    trade(fund, { type: 'dividend', sub_type: 'reinvest', quantity: 12.34, original_amount: 18.5 }),
    trade(share, { quantity: 3, original_amount: 700.55, exchange_rate: rate, amount: 700.55 * rate }),
    trade(share, {
      type: 'dividend',
      sub_type: 'cash',
      original_amount: 8.1,
      amount: 8.1 * rate,
      exchange_rate: rate,
    }),
    trade(deposit, { original_amount: 100, original_fee: 5 }),
    trade(deposit, { type: 'adjustment', original_amount: -95, remark: '[修正后资产:5000]' }),
    trade(fund, { type: 'sell', quantity: 945.67, original_amount: 1400 }),
  ]
  for (const payload of payloads) {
    const preview = await ask<TransactionPreviewResult>('POST', '/transactions/preview', payload)
    const before = await ask<Asset>('GET', `/assets/${payload.asset_id}`)
    expect([preview.before_qty, preview.before_amount]).toEqual([before.quantity, before.amount])
    await ask('POST', '/transactions/', payload)
    const after = await ask<Asset>('GET', `/assets/${payload.asset_id}`)
    expect(preview).toMatchObject({
      after_qty: after.quantity,
      after_amount: after.amount,
      original_after_amount: after.original_amount,
      position_pnl: after.position_pnl ?? null,
    })
  }
  const closed = await ask<Asset>('GET', `/assets/${fund.id}`)
  expect(closed).toMatchObject({ is_cleared: true, cleared_date: '2026-02-26', amount: 0 })
})

test('a transaction takes its money from the payment account, and a duplicate is detected', async () => {
  const { fund, deposit } = holder
  const [account] = await ask<{ id: string }[]>('GET', '/cash/accounts?ensure=true&currency=CNY')
  const bought = trade(fund, { quantity: 100, original_amount: 151, original_fee: 1 })
  const tooMuch = { ...bought, original_amount: 5001, linked_asset_id: deposit.id }
  expect(await ask('POST', '/transactions/preview', tooMuch, 422)).toMatchObject({
    detail: '「活期」的余额不足',
  })
  await ask('POST', '/transactions/preview', { ...bought, linked_asset_id: deposit.id })
  await ask('POST', '/transactions/', { ...bought, linked_asset_id: deposit.id })
  await ask('POST', '/transactions/', {
    ...trade(fund, { type: 'sell', quantity: 50, original_amount: 80, original_fee: 2 }),
    cash_account_id: account!.id,
  })
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4849 })
  expect(await ask('GET', '/cash/accounts')).toMatchObject([{ currency: 'CNY', balance: 78 }])
  const query = `asset_id=${fund.id}&date=2026-02-26&direction=buy&amount=151`
  expect(await ask('GET', `/transactions/check-same-day?${query}`)).toEqual({
    duplicate: { matched_date: '2026-02-26', direction: 'buy', existing_amount: 151, existing_quantity: 100 },
  })
  // Dividends are recorded before tax.
  const taxed = { type: 'dividend', sub_type: 'cash', original_amount: 90, gross_amount: 100 }
  await ask('POST', '/transactions/', trade(fund, taxed))
  const paid = `asset_id=${fund.id}&date=2026-02-26&direction=dividend&sub_type=cash`
  expect(await ask('GET', `/transactions/check-same-day?${paid}&amount=100`)).toMatchObject({
    duplicate: { existing_amount: 100 },
  })
  expect(await ask('GET', `/transactions/check-same-day?${paid}&amount=90`)).toEqual({ duplicate: null })
  await ask('POST', '/transactions/', trade(fund, { quantity: 100, original_amount: 0 }), 422)

  const asItStands = { system_asset_id: 'a-980101-otc', portfolio_id: holder.portfolio, original_price: 2 }
  await ask('POST', '/assets/', { ...asItStands, quantity: 10, cash_account_id: account!.id })
  await ask('POST', '/assets/', { ...asItStands, quantity: 100, linked_asset_id: deposit.id })
  expect(await ask('GET', '/cash/accounts')).toMatchObject([{ balance: 58 }])
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4649 })
})

test('changing or deleting a transaction also changes its counterpart and cash entry', async () => {
  const { fund, deposit } = holder
  const bought = trade(fund, { quantity: 100, original_amount: 150, linked_asset_id: deposit.id })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', bought)
  const change = {
    original_amount: 170,
    original_fee: 0,
    quantity: 110,
    remark: '',
    date: '2026-02-27T00:00:00',
  }
  await ask('PUT', `/transactions/${id}`, change)
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4830 })
  expect(await ask('GET', `/transactions/${id}/detail`)).toMatchObject({
    as_of_date: '2026-02-27',
    quantity: 110,
    amount: 170,
    linked_role: 'main',
    linked_counterpart: { asset_id: deposit.id, type: 'sell', amount: 170 },
  })
  await ask('PUT', `/assets/${fund.id}`, { alias: '教育金' })
  const [half] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${deposit.id}&type=sell`)
  expect(half).toMatchObject({ amount: 170, remark: '教育金买入' })
  await ask('DELETE', `/transactions/${id}`)
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 5000 })
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ quantity: 1000 })
  expect(await ask('GET', `/transactions/?asset_id=${deposit.id}`)).toMatchObject([{ type: 'initial' }])
})

test('an update only changes the fields that it contains, and keeps the date', async () => {
  const { fund, share, deposit } = holder
  // The broker's own exchange rate, which later calculations mustn't replace.
  const money = { original_amount: 400, original_fee: 3, original_price: 198.5, amount: 2861.37 }
  const bought = trade(share, { quantity: 2, ...money })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', bought)
  const before = await ask<Transaction>('GET', `/transactions/${id}/detail`)
  const resent = { remark: '补记', original_amount: 400, asset_id: fund.id, type: 'sell' }
  await ask('PUT', `/transactions/${id}`, resent)
  const { asset_id, type, date, quantity, original_amount, original_fee, price } = before
  expect(await ask('GET', `/transactions/${id}/detail`)).toMatchObject({
    asset_id,
    type,
    date,
    quantity,
    original_amount,
    original_fee,
    amount: 2861.37,
    remark: '补记',
    original_price: 198.5,
    price,
  })

  const withoutRate = trade(share, { quantity: 1, original_amount: 100, amount: 0, exchange_rate: 0 })
  const { id: other } = await ask<{ id: string }>('POST', '/transactions/', withoutRate)
  const { amount } = await ask<Transaction>('GET', `/transactions/${other}/detail`)
  expect(amount).toBeGreaterThan(600)

  const paidIn = await ask<{ id: string }>('POST', '/transactions/', trade(deposit, { original_amount: 100 }))
  await ask('PUT', `/transactions/${paidIn.id}`, { remark: '工资' })
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 5100 })
})

test("a changed transaction can't exceed the payment account's balance, and a reinvested dividend brings no money", async () => {
  const { fund, deposit } = holder
  const bought = trade(fund, { quantity: 100, original_amount: 150, linked_asset_id: deposit.id })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', bought)
  await ask('PUT', `/transactions/${id}`, { original_amount: 5001 }, 422)
  const taken = trade(deposit, { type: 'sell', original_amount: 50 })
  const withdrawal = await ask<{ id: string }>('POST', '/transactions/', taken)
  await ask('PUT', `/transactions/${withdrawal.id}`, { original_amount: 4851 }, 422)
  await ask('DELETE', `/transactions/${withdrawal.id}`)
  const [account] = await ask<CashAccount[]>('GET', '/cash/accounts?ensure=true&currency=CNY')
  const sources = [{ linked_asset_id: deposit.id }, { cash_account_id: account!.id }]
  for (const source of sources) {
    const paid = trade(fund, { type: 'dividend', sub_type: 'cash', original_amount: 20, ...source })
    const dividend = await ask<{ id: string }>('POST', '/transactions/', paid)
    await ask('PUT', `/transactions/${dividend.id}`, { sub_type: 'reinvest', quantity: 12 })
  }
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4850 })
  expect(await ask('GET', '/cash/accounts')).toMatchObject([{ balance: 0 }])
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ quantity: 1124 })
})

test('warns if a transaction is moved past the date of the opening position', async () => {
  const added = { portfolio_id: holder.portfolio, system_asset_id: 'a-980101-otc', quantity: 1000 }
  const fund = await ask<Asset>('POST', '/assets/', added)
  const bought = trade(fund, { date: today, quantity: 100, original_amount: 150 })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', bought)
  const change = async (body: object) => {
    const { anchor_warning } = await ask<TransactionSaved>('PUT', `/transactions/${id}`, body)
    return [anchor_warning, (await ask<Asset>('GET', `/assets/${fund.id}`)).quantity]
  }
  expect(await change({ quantity: 110 })).toEqual([null, 1110])
  const left = expect.stringMatching(/不再计入现在的份额：份额从 1110 变为 1000/)
  expect(await change({ date: '2026-03-02' })).toEqual([left, 1000])
  expect(await change({ date: '2026-02-27', quantity: 100 })).toEqual([null, 1000])
  const back = expect.stringMatching(/又计入了一次：份额从 1000 变为 1100/)
  expect(await change({ date: today })).toEqual([back, 1100])
})

test('refuses to move a sale to before its purchase', async () => {
  const { fund } = holder
  const bought = await ask<{ id: string }>(
    'POST',
    '/transactions/',
    trade(fund, { date: '2026-03-02', quantity: 100, original_amount: 150 }),
  )
  const sold = trade(fund, { type: 'sell', date: today, quantity: 1100, original_amount: 1650 })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', sold)
  const warningOf = async (moved: string, date: string) =>
    (await ask<{ anchor_warning: string }>('PUT', `/transactions/${moved}`, { date })).anchor_warning
  expect(await warningOf(id, '2026-02-27')).toContain('卖出比当时持有的多 100 份')
  expect(await warningOf(id, today)).toBeNull()
  expect(await warningOf(bought.id, '2026-03-01')).toBeNull()
})

test('if a sale costs more than it brings, the payment account pays the difference', async () => {
  const { fund, deposit } = holder
  const [account] = await ask<{ id: string }[]>('GET', '/cash/accounts?ensure=true&currency=CNY')
  const tiny = trade(fund, { type: 'sell', quantity: 1, original_amount: 1.5, original_fee: 5 })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', {
    ...tiny,
    cash_account_id: account!.id,
  })
  const newest = async () => (await ask<{ items: object[] }>('GET', '/cash/accounts/CNY/entries')).items[0]
  expect(await newest()).toMatchObject({ direction: 'out', amount: 3.5 })
  await ask('PUT', `/transactions/${id}`, { original_amount: 8 })
  expect(await newest()).toMatchObject({ direction: 'in', amount: 3 })
  await ask('POST', '/transactions/', { ...tiny, linked_asset_id: deposit.id })
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4996.5 })
})

test('reports an insufficient balance for every kind of payment account', async () => {
  const added = { portfolio_id: holder.portfolio, system_asset_id: 'a-980501-otc', quantity: 100 }
  const payer = await ask<Asset>('POST', '/assets/', added)
  const money = { original_amount: 150, linked_asset_id: payer.id }
  const bought = trade(holder.fund, { date: today, quantity: 100, ...money })
  for (const path of ['/transactions/preview', '/transactions/']) {
    expect(await ask('POST', path, bought, 422)).toEqual({ detail: `「${payer.name}」的余额不足` })
  }
})

test('deleting a holding returns the money it was paid with, unless the position was closed', async () => {
  const { fund, share, deposit, portfolio } = holder
  const [account] = await ask<{ id: string }[]>('GET', '/cash/accounts?ensure=true&currency=USD')
  const money = async () => {
    const [{ balance } = {}] = await ask<{ balance?: number }[]>('GET', '/cash/accounts')
    return [balance, (await ask<Asset>('GET', `/assets/${deposit.id}`)).amount]
  }
  const paid = trade(share, { quantity: 3, original_amount: 700, cash_account_id: account!.id })
  await ask('POST', '/transactions/', paid)
  await ask('POST', '/transactions/', { ...paid, type: 'sell', quantity: 1, original_amount: 250 })
  const bought = trade(fund, { quantity: 100, original_amount: 150, linked_asset_id: deposit.id })
  await ask('POST', '/transactions/', bought)
  expect(await money()).toEqual([-450, 4850])
  expect(await ask('GET', `/cash/money-back?asset_id=${fund.id}`)).toEqual([{ currency: 'CNY', amount: 150 }])
  // Deleting the portfolio also deletes the payment account.
  expect(await ask('GET', `/cash/money-back?portfolio_id=${portfolio}`)).toEqual([
    { currency: 'USD', amount: 450 },
  ])
  await ask('DELETE', `/assets/${share.id}`)
  expect(await money()).toEqual([0, 4850])

  await ask('POST', '/transactions/', trade(fund, { type: 'sell', quantity: 1100, original_amount: 1600 }))
  expect(await ask('GET', `/cash/money-back?asset_id=${fund.id}`)).toEqual([])
  await ask('DELETE', `/assets/${fund.id}`)
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4850 })
  const rows = await ask<Transaction[]>('GET', `/transactions/?asset_id=${deposit.id}&type=sell`)
  expect(rows).toMatchObject([{ original_amount: 150, linked_role: null }])
  await ask('PUT', `/transactions/${rows[0]!.id}`, { original_amount: 160 })
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ amount: 4840 })
})

test('deleting a holding returns no money to a fund whose quantity was corrected after the payment', async () => {
  const added = { portfolio_id: holder.portfolio, system_asset_id: 'a-980501-otc', quantity: 5000 }
  const { id } = await ask<Asset>('POST', '/assets/', added)
  const bought = trade(holder.fund, { date: today, quantity: 100, original_amount: 150, linked_asset_id: id })
  await ask('POST', '/transactions/', bought)
  const moneyBack = () => ask('GET', `/cash/money-back?asset_id=${holder.fund.id}`)
  expect(await moneyBack()).toEqual([{ currency: 'CNY', amount: 150 }])
  await ask('POST', `/assets/${id}/align`, { quantity: 4840 })
  expect(await moneyBack()).toEqual([])
  await ask('DELETE', `/assets/${holder.fund.id}`)
  expect(await ask('GET', `/assets/${id}`)).toMatchObject({ quantity: 4840 })
})

test('changes the cash account in the currency that paid, also after a switch to Hong Kong Connect', async () => {
  const [account] = await ask<{ id: string }[]>('GET', '/cash/accounts?ensure=true&currency=HKD')
  const added = { portfolio_id: holder.portfolio, system_asset_id: 'hk-09801', quantity: 100 }
  const share = await ask<Asset>('POST', '/assets/', added)
  const bought = trade(share, { quantity: 10, original_amount: 3000.03, cash_account_id: account!.id })
  const { id } = await ask<{ id: string }>('POST', '/transactions/', bought)
  const preference = `/assets/${share.id}/dividend-preference`
  const yuan = { linked_asset_id: holder.deposit.id }
  await ask('PUT', preference, yuan, 422)
  await ask('PUT', `/assets/${share.id}`, { is_hk_connect: true })
  await ask('PUT', preference, yuan)
  // The currency has changed, so the asset can't pay any more.
  expect(await ask('PUT', `/assets/${share.id}`, { is_hk_connect: false })).toMatchObject({
    linked_asset_id: null,
  })
  await ask('PUT', `/assets/${share.id}`, { is_hk_connect: true })
  const rate = share.exchange_rate!
  const shown = { settlement_currency: 'CNY', original_amount: cents([3000.03 * rate]) / rate }
  await ask('PUT', `/transactions/${id}`, { remark: '港股通', ...shown })
  expect(await ask('GET', '/cash/accounts')).toMatchObject([{ currency: 'HKD', balance: -3000.03 }])
  // A payment account in Hong Kong dollars stays linked.
  await ask('PUT', `/assets/${share.id}`, { is_hk_connect: false })
  const dollars = await ask<Asset>('POST', '/assets/', {
    portfolio_id: holder.portfolio,
    is_custom: true,
    name: '港币',
    original_currency: 'HKD',
    original_amount: 5000,
  })
  const paid = trade(share, { quantity: 10, original_amount: 3000, linked_asset_id: dollars.id })
  const { id: other } = await ask<{ id: string }>('POST', '/transactions/', paid)
  await ask('PUT', `/assets/${share.id}`, { is_hk_connect: true })
  await ask('PUT', `/transactions/${other}`, { original_amount: 3100 })
  expect(await ask('GET', `/assets/${dollars.id}`)).toMatchObject({ original_amount: 1900 })
})

test('a corrected typing error in a Hong Kong Connect purchase leaves no trace in its cost', async () => {
  const right = { quantity: 100, price: 640, amount: 57_040, fee: 40 }
  const figures: Partial<Asset>[] = []
  for (const typed of [right, { quantity: 10 }, { price: 64 }, { amount: 5740 }]) {
    const { quantity, price, amount, fee } = { ...right, ...typed }
    const share = await ask<Asset>('POST', '/assets/', {
      portfolio_id: holder.portfolio,
      system_asset_id: 'hk-09801',
      is_hk_connect: true,
      add_mode: 'transaction',
      first_tx_date: '2026-02-02',
      first_tx_price: price,
      first_tx_quantity: quantity,
      first_tx_rate: (amount - fee) / (price * quantity),
      first_tx_fee: (fee * price * quantity) / (amount - fee),
    })
    const [bought] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${share.id}`)
    expect(bought).toMatchObject({ quantity, original_price: price })
    const rate = bought!.exchange_rate!
    await ask('PUT', `/transactions/${bought!.id}`, {
      quantity: right.quantity,
      original_price: right.price,
      original_amount: right.amount / rate,
      original_fee: right.fee / rate,
      settlement_currency: 'CNY',
    })
    const { original_cost_price, cost_price, position_pnl } = await ask<Asset>('GET', `/assets/${share.id}`)
    figures.push({ original_cost_price, cost_price, position_pnl })
  }
  expect(figures[0]).toMatchObject({ original_cost_price: 640.4491, cost_price: 570.4 })
  expect(figures).toEqual(figures.map(() => figures[0]))
})

test('includes cash in the total in every currency, and in the trend from its first day', async () => {
  const [account] = await ask<CashAccount[]>('GET', '/cash/accounts?ensure=true&currency=JPY')
  const yen = await ask<Asset>('POST', '/assets/', {
    portfolio_id: holder.portfolio,
    is_custom: true,
    name: '日元',
    original_currency: 'JPY',
    original_amount: 99999,
  })
  const withdrawn = trade(yen, { type: 'sell', original_amount: 12345, cash_account_id: account!.id })
  await ask('POST', '/transactions/', withdrawn)
  await ask('POST', '/settings/batch', {
    settings: { display_main_currency: 'JPY', total_trend_trace_history: true },
  })
  const values = async () => {
    const { categories, series, display_series } = await ask<HomeTrendResponse>(
      'GET',
      '/assets/trend?time_range=7d',
    )
    const own = new Map(categories!.map((date, index) => [date, series![0]!.data[index] as number]))
    return { own, shown: display_series![0]!.data.at(-1) }
  }
  const counted = await values()
  await ask('PUT', '/cash/settings', { include_in_total: false })
  const without = await values()
  await ask('PUT', '/cash/settings', { include_in_total: true })
  const assets = await ask<Asset[]>('GET', '/assets/')
  const home = await ask<HomeStats>('GET', '/assets/home-stats')
  expect(home.displayTotalAssets).toBe(cents([...assets.map((asset) => asset.display_amount), 12345]))
  expect(counted.shown).toBe(home.displayTotalAssets)
  expect(counted.own.get(today)).toBe(home.totalAssets)
  const cashOn = (date: string) => counted.own.get(date)! - without.own.get(date)!
  expect(cashOn('2026-02-25')).toBe(0)
  expect(cashOn('2026-02-26')).toBeCloseTo(12345 * yen.exchange_rate!, -2)
})

test('transactions from before a holding was added never lead to a negative value', async () => {
  const { deposit, portfolio } = holder
  const added = { portfolio_id: portfolio, system_asset_id: 'a-980101-otc', quantity: 100 }
  const fund = await ask<Asset>('POST', '/assets/', added)
  await ask('DELETE', `/assets/${holder.fund.id}`)
  await ask('DELETE', `/assets/${holder.share.id}`)
  await ask('POST', '/transactions/', trade(fund, { type: 'sell', quantity: 40, original_amount: 60 }))
  await ask('POST', '/transactions/', trade(deposit, { type: 'sell', original_amount: 100 }))
  await ask('POST', '/settings/', { key: 'total_trend_trace_history', value: true })
  const { series } = await ask<HomeTrendResponse>('GET', '/assets/trend?time_range=7d')
  expect(series![0]!.data.slice(0, -1)).toEqual([4900, 4900, 4900, 4900, 4900])

  const coins = { portfolio_id: portfolio, is_custom: true, name: '金币', quantity: 3, original_amount: 900 }
  const { id } = await ask<Asset>('POST', '/assets/', coins)
  await ask('POST', '/transactions/', trade({ ...deposit, id }, { original_amount: 100 }))
  expect(await ask('GET', `/assets/${id}`)).toMatchObject({ quantity: 3, amount: 1000 })
})

test("on New Year's Day, the trend of the year begins two days earlier, unless the user has only just begun", async () => {
  const days = async () => (await ask<HomeTrendResponse>('GET', '/assets/trend?time_range=ytd')).categories
  expect(await days()).toEqual([today])
  setDay('2027-01-01')
  expect(await days()).toEqual(['2026-12-30', '2026-12-31', '2027-01-01'])
  setDay(today)
})

test('after a calibration, the figures are those that the user entered', async () => {
  const { fund, share } = holder
  const warnings = async (more: object) => {
    const preview = await ask<TransactionPreviewResult>('POST', '/transactions/preview', trade(fund, more))
    return [preview.need_calibration, preview.alert_type]
  }
  const correction = { type: 'adjustment', quantity: -10 }
  const bought = { quantity: 10, original_amount: 15 }
  expect(await warnings(bought)).toEqual([false, ''])
  expect(await warnings(correction)).toEqual([true, 'adjustment'])
  await ask('POST', '/transactions/', trade(fund, correction))
  expect(await warnings(bought)).toEqual([true, ''])
  const open = await ask('GET', `/assets/${fund.id}`)
  expect(open).toMatchObject({ has_cost: false, cost_price_status: 'need_calibration' })
  expect(open).not.toHaveProperty('cumulative_pnl')
  await ask('PUT', `/assets/${fund.id}`, { enable_cost_pnl: false, enable_cumulative_pnl: false })
  for (const [asset, own] of [
    [fund, 88.8],
    [share, -12.5],
  ] as const) {
    const { quantity } = await ask<Asset>('GET', `/assets/${asset.id}`)
    await ask('POST', `/assets/${asset.id}/align`, { quantity: quantity! + 1 })
    await ask('POST', `/assets/${asset.id}/align`, { original_cost_price: 1.25 })
    await ask('POST', `/assets/${asset.id}/align`, { cumulative_pnl_original: own })
    expect(await ask('GET', `/assets/${asset.id}`)).toMatchObject({
      quantity: quantity! + 1,
      original_cost_price: 1.25,
      cost_price_status: 'calibrated',
      position_pnl: expect.any(Number),
      cumulative_pnl_original: own,
      cumulative_pnl_status: 'calibrated',
    })
    // All calibrations show the quantity at that time, also those that only changed cost or profit.
    const set = await ask<Transaction[]>('GET', `/transactions/?asset_id=${asset.id}&type=calibration`)
    for (const { id } of set.slice(0, 3)) {
      expect(await ask('GET', `/transactions/${id}/detail`)).toMatchObject({ quantity: quantity! + 1 })
    }
  }
  // Deleting a calibration also deletes the price that it implied.
  const before = await ask<Asset>('GET', `/assets/${fund.id}`)
  const market_value = cents([before.original_amount! * 1.01])
  await ask('POST', `/assets/${fund.id}/align`, { quantity: before.quantity, market_value })
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ original_amount: market_value })
  const path = `/transactions/?asset_id=${fund.id}&type=calibration`
  const [calibration] = await ask<Transaction[]>('GET', path)
  await ask('DELETE', `/transactions/${calibration!.id}`)
  const after = await ask<Asset>('GET', `/assets/${fund.id}`)
  expect({ ...after, last_update: '' }).toEqual({ ...before, last_update: '' })
  expect(after).toMatchObject({ cost_price_date: today, cost_price_last_anchor_date: today })
  setDay('2026-03-04')
  await ask('POST', '/transactions/', trade(fund, { ...bought, date: '2026-03-04' }))
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({
    cost_price_status: 'estimated',
    cost_price_date: '2026-03-04',
    cost_price_last_anchor_date: today,
    cumulative_pnl_status: 'estimated',
  })
  setDay(today)
})

test('a calibration of the cost follows the quantity when an earlier transaction is deleted', async () => {
  const { fund } = holder
  const bought = await ask<Transaction>(
    'POST',
    '/transactions/',
    trade(fund, { quantity: 500, original_amount: 750 }),
  )
  await ask('POST', `/assets/${fund.id}/align`, { original_cost_price: 1.25 })
  await ask('DELETE', `/transactions/${bought.id}`)
  const { quantity, original_amount } = await ask<Asset>('GET', `/assets/${fund.id}`)
  const list = await ask<Transaction[]>('GET', `/transactions/?asset_id=${fund.id}&type=calibration`)
  expect(list[0]).toMatchObject({ quantity, original_amount, amount: original_amount })
})

test('confirming a calibration with the suggested values changes no figure', async () => {
  const { fund, share, portfolio } = holder
  const first = { add_mode: 'transaction', first_tx_date: '2026-01-07', first_tx_price: 6.1 }
  const connect = await ask<Asset>('POST', '/assets/', {
    portfolio_id: portfolio,
    system_asset_id: 'hk-09826',
    is_hk_connect: true,
    ...first,
    first_tx_quantity: 300,
    first_tx_rate: 0.93,
  })
  for (const asset of [fund, share, connect]) {
    await ask('POST', '/transactions/', trade(asset, { quantity: 7, original_amount: 100, amount: 640 }))
    const currentFigures = async () => {
      const { quantity, original_cost_price, ...now } = await ask<Asset>('GET', `/assets/${asset.id}`)
      const { cumulative_pnl, cumulative_pnl_original, position_pnl, position_cost, amount, cleared_date } =
        now
      const profits = { cumulative_pnl, cumulative_pnl_original, position_pnl, position_cost }
      return { quantity, original_cost_price, ...profits, amount, cleared_date }
    }
    const before = await currentFigures()
    const { exchange_rate: rate } = asset
    const profit = asset.is_hk_connect ? before.cumulative_pnl! / rate! : before.cumulative_pnl_original
    await ask('POST', `/assets/${asset.id}/align`, { quantity: before.quantity })
    await ask('POST', `/assets/${asset.id}/align`, { original_cost_price: before.original_cost_price })
    await ask('POST', `/assets/${asset.id}/align`, { cumulative_pnl_original: profit })
    expect(await currentFigures()).toEqual(before)

    const rest = {
      type: 'sell',
      quantity: before.quantity,
      original_amount: 900,
      amount: 900,
      date: today,
    }
    await ask('POST', '/transactions/', trade(asset, rest))
    setDay('2026-03-04')
    const sold = await currentFigures()
    await ask('POST', `/assets/${asset.id}/align`, { quantity: 0 })
    expect(await currentFigures()).toEqual(sold)
    setDay(today)
  }
})

test('a fund order becomes a transaction when its net asset value is known', async () => {
  const { fund, portfolio } = holder
  const order = {
    asset_id: fund.id,
    portfolio_id: portfolio,
    direction: 'buy',
    nav_date: today,
    amount: '300',
  }
  const open = await ask<{ id: string }>('POST', '/pending-transactions/', order)
  expect(open).toMatchObject({ nav_ready: false, amount: 300, fee: null })
  const change = (figures: object) =>
    ask('PUT', `/pending-transactions/${open.id}`, { ...figures, remark: '' })
  await change({ price: '2', quantity: '150' })
  // The user has removed the estimated price.
  expect(await change({ fee: '0' })).toMatchObject({ converted: false, nav_price: null, quantity: null })
  expect(await change({ price: '1.6', fee: '0' })).toMatchObject({ converted: true })
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ quantity: 1187.5 })
  await ask('GET', `/pending-transactions/${open.id}`, undefined, 404)

  await ask('POST', '/pending-transactions/', order)
  await ask('DELETE', `/portfolios/${portfolio}`)
  expect(await ask('GET', '/pending-transactions/')).toEqual([])
  expect(await ask('GET', '/assets/')).toEqual([])
})

test('an order fails if the balance is insufficient, and is completed once it suffices', async () => {
  const { fund, deposit } = holder
  const order = { asset_id: fund.id, direction: 'buy', nav_date: today, linked_asset_id: deposit.id }
  await ask('POST', '/pending-transactions/', { ...order, amount: 5100, fee: 0 })
  setDay('2026-03-04')
  const problem = { nav_ready: true, failure_reason: '「活期」的余额不足' }
  expect(await ask('GET', '/pending-transactions/')).toMatchObject([problem])
  await ask('POST', '/transactions/', trade(deposit, { original_amount: 200 }))
  expect(await ask('GET', '/pending-transactions/')).toEqual([])
  expect(await ask('GET', `/assets/${deposit.id}`)).toMatchObject({ original_amount: 100 })
  setDay(today)
})

test('an order that a closed cash account pays is completed once the account is open again', async () => {
  const [cash] = await ask<CashAccount[]>('GET', '/cash/accounts?ensure=true&currency=CNY')
  const open = (enabled: boolean) => ask('POST', '/cash/accounts/CNY/toggle', { enabled })
  const order = { asset_id: holder.fund.id, direction: 'buy', nav_date: today, cash_account_id: cash!.id }
  await ask('POST', '/pending-transactions/', { ...order, amount: 300, fee: 0 })
  await open(false)
  setDay('2026-03-04')
  expect(await ask('GET', '/pending-transactions/')).toMatchObject([{ failure_reason: '现金账户已停用' }])
  await open(true)
  expect(await ask('GET', '/pending-transactions/')).toEqual([])
  setDay(today)
})

test('simultaneous requests neither undo each other nor complete an order twice', async () => {
  const { fund, portfolio } = holder
  const order = { asset_id: fund.id, direction: 'buy', nav_date: today, amount: 300 }
  const { id } = await ask<{ id: string }>('POST', '/pending-transactions/', order)
  const complete = () => ask('PUT', `/pending-transactions/${id}`, { price: 1.5, fee: 0 })
  const outcomes = await Promise.allSettled([complete(), complete()])
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ quantity: 1200 })

  await Promise.all([
    ask('PUT', `/portfolios/${portfolio}`, { name: '养老' }),
    ask('PUT', `/portfolios/${portfolio}/display-settings`, { asset_sort: 'name_asc' }),
    ask('PUT', `/portfolios/${portfolio}/xirr`, { enabled: true }),
    ask('POST', `/assets/${fund.id}/align`, { quantity: 1000 }),
    ask('PUT', `/assets/${fund.id}`, { alias: '定投' }),
    ask('PUT', `/cash/assets/${fund.id}/link`, { mode: 'cash' }),
  ])
  expect(await ask('GET', `/portfolios/${portfolio}`)).toMatchObject({ name: '养老' })
  expect(await ask('GET', `/portfolios/${portfolio}/display-settings`)).toMatchObject({
    asset_sort: 'name_asc',
  })
  expect(await ask('GET', `/portfolios/${portfolio}/xirr-config`)).toMatchObject({ xirr_enabled: true })
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ alias: '定投', quantity: 1000 })
  expect(await ask('GET', `/cash/assets/${fund.id}/link`)).toMatchObject({ mode: 'cash' })
})

test('an exception from the automatic use of cash accounts is not reported as automatic', async () => {
  const { fund, share } = holder
  await ask('PUT', '/cash/settings', { link_mode: 'auto', excluded_asset_ids: [fund.id] })
  const modeOf = async ({ id }: Asset) =>
    (await ask<AssetCashLink>('GET', `/cash/assets/${id}/link`)).global_link_mode
  expect([await modeOf(fund), await modeOf(share)]).toEqual(['manual', 'auto'])
})

test('refuses invalid input with a reason and changes nothing', async () => {
  const { fund, share, deposit, portfolio } = holder
  const before = await ask('GET', '/assets/')
  const whole = { system_asset_id: 'a-980101-otc', portfolio_id: portfolio }
  const refused: [path: string, body: object, status: number, reason: string][] = [
    [
      '/transactions/',
      trade(fund, { type: 'sell', quantity: 1001, original_amount: 9 }),
      422,
      '卖出份额超过',
    ],
    ['/transactions/', trade(fund, { type: 'sell', quantity: 5 }), 422, '卖出金额须大于 0'],
    ['/transactions/', trade(fund, { type: 'dividend', sub_type: 'cash' }), 422, '分红金额须大于 0'],
    ['/transactions/', trade(deposit, { type: 'sell' }), 422, '金额须大于 0'],
    ['/transactions/', trade(fund, { quantity: '1,000', original_amount: 9 }), 422, '份额不是有效的数字'],
    ['/transactions/', trade(fund, { quantity: 5, original_amount: 9, date: '2026-02-30' }), 422, '日期'],
    ['/transactions/', trade(share, { quantity: 5, original_amount: 9, exchange_rate: 1 }), 422, '汇率'],
    ['/transactions/', trade(fund, { quantity: 5, original_amount: 9, date: '2026-13-40' }), 422, '日期'],
    ['/transactions/', trade(fund, { type: 'adjustment', quantity: 5, date: '2026-03-04' }), 422, '日期'],
    ['/transactions/', trade(share, { quantity: 5, original_amount: 9, amount: -9 }), 422, '金额'],
    ['/transactions/', trade(fund, { quantity: 5, original_amount: 9, fee_detail: 'x' }), 422, '费用明细'],
    ['/assets/market-prices', { asset_infos: [null] }, 422, '资产列表'],
    ['/assets/tag-filter/search', { tags: [null] }, 422, '标签'],
    ['/assets/reorder', { orders: [{ id: fund.id, order: 'x' }] }, 422, '顺序'],
    ['/transactions/', { ...trade(fund, { quantity: 5 }), asset_id: 'v0' }, 404, '不存在'],
    [
      '/transactions/',
      trade(fund, { quantity: 9, original_amount: 5001, linked_asset_id: deposit.id }),
      ...([422, '余额不足'] as const),
    ],
    ['/assets/', { ...whole, add_mode: 'transaction', first_tx_date: today, first_tx_price: 0 }, 422, '单价'],
    ['/assets/', { ...whole, original_cost_price: -1, quantity: 5 }, 422, '成本价'],
    ['/assets/', { ...whole, system_asset_id: 'nothing' }, 404, '资产目录'],
    ['/assets/', { ...whole, linked_asset_id: share.id }, 422, '只能关联'],
    [
      '/assets/',
      {
        portfolio_id: portfolio,
        is_custom: true,
        name: '定存',
        original_amount: 1,
        custom_start_date: '2026-03-02',
        custom_maturity_date: '2026-03-01',
      },
      ...([422, '到期日期不能早于起息日'] as const),
    ],
  ]
  for (const [path, body, status, reason] of refused) {
    const response = await ask<{ detail: string }>('POST', path, body, status)
    expect(response.detail).toContain(reason)
  }
  expect(await ask('GET', '/assets/')).toEqual(before)

  // Another user's asset can't be a payment account.
  const stranger = deposit.id
  const own = await openAccount('13900009998')
  const plan = { type: 'buy', amount: 100, frequency: 'daily', start_date: today, linked_asset_id: stranger }
  await ask('POST', `/recurring-plans/?asset_id=${own.fund.id}`, plan, 404)
  const order = { asset_id: own.fund.id, direction: 'buy', nav_date: today, amount: 100 }
  await ask('POST', '/pending-transactions/', { ...order, linked_asset_id: stranger }, 404)
  await ask('POST', '/pending-transactions/', { ...order, cash_account_id: stranger }, 404)
  const debt = { name: '车贷', liability_type: 'car_loan', principal: 1000, start_date: today }
  const { id } = await ask<{ id: string }>('POST', '/liabilities/', debt)
  const instalments = { plan_mode: 'fixed', monthly_amount: 100, day_of_month: 5, linked_asset_id: stranger }
  await ask('POST', `/liabilities/${id}/repayment-plan`, instalments, 404)

  await signIn('13900009999')
  await ask('GET', `/assets/${fund.id}`, undefined, 404)
  await ask('GET', `/portfolios/${portfolio}`, undefined, 404)
  expect(await ask('GET', '/assets/')).toEqual([])
})
