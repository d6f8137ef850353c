import type { VueWrapper } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { createAsset, getAsset, setDividendPreference, updateAsset, type Asset } from '@/api/assets'
import { getCashAccounts, updateCashSettings } from '@/api/cash'
import { shiftDays } from '@/api/days'
import {
  getDividendAnalysis,
  getDividendBrief,
  getDividendCalendar,
  getDividendExchangeRate,
  getDividendRecords,
  getDividendTimeline,
  updateDividendRecord,
  type DividendRecord,
} from '@/api/dividends'
import { round } from '@/api/numbers'
import { createPortfolio } from '@/api/portfolios'
import { createTransaction, getAccountTransactions } from '@/api/trades'
import { setTransport } from '@/platform/http'
import { dividendRecordQuery } from '@/services/dividends/dividendEvents'
import { buildTransactionPayload, type TransactionForm } from '@/services/trades/transactionPayload'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, network, openApp, respond, settle } from '../../../../tests/signedInApp'
import Record from './record.vue'

const recordPage = 'subpages/analysis/dividend-record/record'
let page: VueWrapper | undefined
afterEach(() => {
  page?.unmount()
  page = undefined
  closeApp()
})

const moveTo = (day: string) => vi.setSystemTime(new Date(`${day}T12:00:00+08:00`))
const sum = (amounts: number[]) =>
  round(
    amounts.reduce((total, amount) => total + amount),
    2,
  )

/** Buys in April: a bank, a stock through Hong Kong Connect, a fund that reinvests, and a stock to be sold. */
async function buyHoldings() {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家' } })
  await call(updateCashSettings, { body: { link_mode: 'auto' } })
  await call(getCashAccounts, { ensure: true, currency: 'CNY' })
  const buy = (system_asset_id: string, first_tx_quantity: number, is_hk_connect = false) =>
    call(createAsset, {
      body: {
        portfolio_id,
        system_asset_id,
        is_hk_connect,
        add_mode: 'transaction',
        first_tx_date: '2026-04-01',
        first_tx_price: 10,
        first_tx_quantity,
        first_tx_fee: 0,
      } as never,
    })
  return {
    bank: await buy('a-609101', 1856),
    connect: await buy('hk-09826', 200, true),
    fund: await buy('a-980301-otc', 5000),
    sold: await buy('a-609133', 300),
  }
}

const cash = async () => (await call(getCashAccounts, { currency: 'CNY' }))[0]!

async function record(form: Omit<TransactionForm, 'source'>) {
  const source = { kind: 'cash' as const, id: (await cash()).id }
  await call(createTransaction, { body: buildTransactionPayload({ ...form, source }) })
}

/** The dividend through Hong Kong Connect, in CNY and after tax. */
const connectReceived = 400

/** Records each missed dividend with the data that its button passes to the form. */
async function recordMissed(reinvested: Asset) {
  for (const event of (await call(getDividendBrief)).unrecorded) {
    for (const share of event.sub_holdings.filter((each) => !each.has_recorded)) {
      const { assetId, date, amount, dividendId } = dividendRecordQuery(event, share)
      const asset = await call(getAsset, { id: assetId! })
      const isReinvested = asset.id === reinvested.id
      await record({
        asset,
        type: 'dividend',
        date: date!,
        dividendId,
        dividendType: isReinvested ? 'reinvest' : 'cash',
        originalAmount: amount,
        hkConnect: asset.is_hk_connect,
        exchangeRate: asset.is_hk_connect ? 0.9 : 1,
        ...(asset.is_hk_connect && { dividendActualAmount: connectReceived }),
        ...(isReinvested && { price: 1.25, quantity: round(Number(amount) / 1.25, 4) }),
      })
    }
  }
}

/** All transactions, balances, and the year's dividends on every page. */
async function books(fund: Asset) {
  const { this_year_earned: overview, asset_ranking } = await call(getDividendAnalysis)
  const calendar = await call(getDividendCalendar, { view_type: 'month', year: 2026 })
  const { items } = await call(getDividendTimeline, { page: 1, page_size: 200, year: 2026 })
  const { items: entries } = await call(getAccountTransactions, { type: 'dividend' })
  return {
    entries,
    cash: (await cash()).balance,
    units: (await call(getAsset, { id: fund.id })).quantity,
    year: [
      overview,
      calendar.year_total,
      sum(items.map(({ amount }) => amount)),
      sum(asset_ranking.map(({ this_year_earned }) => this_year_earned!)),
    ],
  }
}

test.each(['by hand', 'by themselves'])(
  'opening and saving every editor keeps dividends that were recorded %s',
  async (options) => {
    await openApp('2026-05-28')
    const holdings = await buyHoldings()
    const { bank, connect, fund, sold } = holdings
    const fetchLatest = async ({ id }: Asset) => (await call(getDividendRecords, { asset_id: id }))[0]!
    const ofBank = await fetchLatest(bank)
    const ofConnect = await fetchLatest(connect)
    const ofFund = await fetchLatest(fund)
    const ofSold = await fetchLatest(sold)
    if (options === 'by themselves') {
      for (const { id } of Object.values(holdings)) {
        const dividend_mode = id === fund.id ? 'reinvest' : 'cash'
        await call(setDividendPreference, { id, body: { dividend_mode, dividend_auto_record: true } })
      }
      const { record_id, ex_date, cash_div_tax, quantity } = ofConnect
      const body = {
        asset_id: connect.id,
        ex_date,
        cash_div_tax,
        quantity: quantity!,
        currency: 'HKD',
        note: null,
        actual_amount: connectReceived,
        actual_currency: 'CNY',
      }
      await call(updateDividendRecord, { record_id: record_id!, body })
    }

    const sellOut = (date: string) => {
      const trade = {
        asset: sold,
        type: 'sell' as const,
        date,
        quantity: 300,
        price: 30,
        originalAmount: 9000,
      }
      return call(createTransaction, { body: buildTransactionPayload(trade) })
    }
    const recordSpecial = (date: string) => {
      const amounts = { originalAmount: 200, dividendActualAmount: 180 }
      return record({ asset: bank, type: 'dividend', dividendType: 'cash', date, ...amounts })
    }
    // Both dates are before the regular dividend is paid.
    const days = [
      { day: shiftDays(ofSold.ex_date, 1), act: sellOut },
      { day: shiftDays(ofBank.ex_date, 3), act: recordSpecial },
    ]
    for (const { day, act } of days.sort((one, other) => (one.day < other.day ? -1 : 1))) {
      moveTo(day)
      await act(day)
    }
    moveTo('2026-07-01')
    if (options === 'by hand') await recordMissed(fund)

    const before = await books(fund)
    const due = ({ cash_div_tax, quantity }: typeof ofBank) => round(cash_div_tax * quantity!, 2)
    const connectDue = before.entries.find(({ asset_id }) => asset_id === connect.id)!.gross_amount!
    expect(connectDue / due(ofConnect)).toBeCloseTo(0.9, 1)
    expect(before.entries).toHaveLength(5)
    expect(before.cash).toBe(sum([due(ofBank), 180, connectReceived, due(ofSold)]))
    const year = sum([due(ofBank), 200, connectDue, due(ofSold), due(ofFund)])
    expect(before.year).toEqual([year, year, year, year])
    expect(before.units).toBeGreaterThan(5000)
    expect((await call(getDividendBrief)).unrecorded_count).toBe(0)

    page = await openPage(recordPage, Record)
    let confirmed = 0
    for (const { id, name } of Object.values(holdings)) {
      await settle()
      await press(name)
      await settle()
      const buttons = [...document.querySelectorAll('button')]
      for (const editor of buttons.filter((button) => button.textContent?.trim() === '编辑')) {
        editor.click()
        await settle(1000)
        // Changing the remark doesn't change any figure either.
        if (id === bank.id) await page.get('input[placeholder="可选"]').setValue('年报')
        await press('确认')
        await settle(1000)
        confirmed++
      }
      await press('选择其他资产')
    }
    const isChange = (path: string) => /^\/analysis\/dividends\/records\/[^/]+$/.test(path)
    expect([confirmed, network.requests.filter(isChange).length]).toEqual([5, options === 'by hand' ? 5 : 6])
    expect(await books(fund)).toEqual(before)
    const notes = (await call(getDividendRecords, { asset_id: bank.id })).map(({ note }) => note)
    expect(notes).toEqual(['年报', '年报'])
  },
)

/** Opens the page and taps each button. */
async function open(...buttons: string[]) {
  page = await openPage(recordPage, Record)
  await settle()
  for (const button of buttons) {
    await press(button)
    await settle(1000)
  }
}

test('hides the stored amounts in the form if the user hides amounts', async () => {
  await openApp('2026-07-01')
  const { bank } = await buyHoldings()
  const [stored] = await call(getDividendRecords, { asset_id: bank.id })
  const { record_id, ex_date, cash_div_tax, quantity, currency = 'CNY' } = stored!
  const body = { asset_id: bank.id, ex_date, cash_div_tax, quantity: quantity!, currency, note: null }
  await call(updateDividendRecord, { record_id: record_id!, body: { ...body, actual_amount: 123.45 } })
  useUserStore().toggleHideAssets()
  await open(bank.name, '编辑')
  const form = document.querySelector('[role=dialog]')!
  const fields = [...form.querySelectorAll('input')].map(({ value }) => value)
  expect(fields).toEqual([String(cash_div_tax), '****', '', '****'])
  const gross = round(cash_div_tax * quantity!, 2)
  expect(form.textContent).not.toContain(round(gross - 123.45, 2).toFixed(2))
})

test.each([
  ['', false],
  [', also if the service omits that there is no transaction', true],
])(
  'asks for the received amount in CNY again after the user has looked at reinvestment%s',
  async (_, omits) => {
    await openApp('2026-07-01')
    network.omitsEmptyValues = omits
    const { connect } = await buyHoldings()
    await open(connect.name, '编辑', '人民币', '同步生成交易', '红利再投', '现金分红')
    expect(document.querySelector('[aria-label=实际到账]')!.textContent).toContain('¥')
  },
)

test('a new remark keeps the quantity and tax that another device has corrected meanwhile', async () => {
  await openApp('2026-07-01')
  const { bank } = await buyHoldings()
  await open(bank.name, '编辑')
  const stored = async () => (await call(getDividendRecords, { asset_id: bank.id }))[0]!
  const { record_id, ex_date, cash_div_tax } = await stored()
  const body = { asset_id: bank.id, ex_date, cash_div_tax, currency: 'CNY', note: null }
  const corrected = { quantity: 1000, actual_amount: 100 }
  await call(updateDividendRecord, { record_id: record_id!, body: { ...body, ...corrected } })
  await page!.get('input[placeholder="可选"]').setValue('年报')
  await press('确认')
  await settle(1000)
  expect(await stored()).toMatchObject({ ...corrected, note: '年报' })
})

test('offers to edit the recorded dividend, not the pending one of the same day', async () => {
  await openApp('2026-07-01')
  const { bank } = await buyHoldings()
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith('/list')) return response
    const [recorded] = (await response.json()) as [DividendRecord]
    const { ex_date, cash_div_tax } = recorded
    return Response.json([{ ex_date, cash_div_tax, status: 'pending', has_transaction: false }, recorded])
  })
  await open(bank.name, '录入')
  await page!.get('input[placeholder="持有份额"]').setValue('100')
  for (const button of ['确认', '去编辑']) {
    await press(button)
    await settle(1000)
  }
  expect(document.querySelector('[role=dialog]')!.textContent).toContain('编辑补录')
})

test('finds a holding by its alias, name or code', async () => {
  await openApp('2026-07-01')
  const { bank } = await buyHoldings()
  await call(updateAsset, { id: bank.id, body: { alias: '工资卡' } })
  page = await openPage(recordPage, Record)
  await settle()
  for (const keyword of ['工资', bank.name, bank.code!]) {
    await page.get('input[type=search]').setValue(keyword)
    const found = page.findAll('.asset-choices .asset').map((row) => row.text())
    expect(found, keyword).toEqual([expect.stringContaining('工资卡')])
  }
})

test('keeps a portfolio collapsed while the user looks at the dividends of an asset', async () => {
  await openApp('2026-03-02', '13800138000')
  page = await openPage(recordPage, Record)
  await settle()
  for (const button of ['养老定投', '澜川银行', '选择其他资产']) {
    await press(button)
    await settle()
  }
  expect(page.text()).toContain('澜川银行')
  expect(page.text()).not.toContain('活期备用')
})

test('adds a dividend that resembles another one only if the user confirms it', async () => {
  await openApp('2026-07-01')
  const { bank } = await buyHoldings()
  const [similar] = await call(getDividendRecords, { asset_id: bank.id })
  const { ex_date, cash_div_tax } = similar!
  const pending = { ex_date: shiftDays(ex_date, 10), cash_div_tax, status: 'pending', has_transaction: false }
  setTransport(async (request) => {
    const response = await respond(request)
    if (request.url.endsWith('/list')) return Response.json([pending, similar])
    if (!request.url.endsWith('/records')) return response
    // The service may not know the details of the other dividend.
    const duplicate_detail = { existing_date: ex_date, existing_cash_div_tax: null }
    return Response.json({ ...((await response.json()) as object), duplicate_detail })
  })
  await open(bank.name, '录入')
  await page!.get('input[placeholder="持有份额"]').setValue('100')
  await press('确认')
  await settle(1000)
  expect(document.body.textContent).toContain(`${ex_date} 已有一笔每份分红  的记录，是否确认仍要补录？`)
  const count = async () => (await call(getDividendTimeline, { page: 1, page_size: 200 })).total
  const before = await count()
  await press('仍要保存')
  await settle(1000)
  expect(await count()).toBe(before + 1)
})

test.each([
  { stored: 'official', text: '按 2026-06-18 汇率折算' },
  { stored: 'typed', text: '按填写的汇率折算' },
])('says whether the $stored exchange rate of a dividend was typed', async ({ stored, text }) => {
  await openApp('2026-07-01')
  const { connect } = await buyHoldings()
  const [{ ex_date }] = (await call(getDividendRecords, { asset_id: connect.id })) as [DividendRecord]
  const { rate } = await call(getDividendExchangeRate, { currency: 'HKD', ex_date })
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith('/list')) return response
    const [recorded] = (await response.json()) as [DividendRecord]
    return Response.json([{ ...recorded, exchange_rate: stored === 'official' ? rate : 0.5 }])
  })
  await open(connect.name, '编辑')
  expect(document.querySelector('[role=dialog]')!.textContent).toContain(text)
})
