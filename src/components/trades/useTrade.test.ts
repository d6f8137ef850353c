import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import { setTransport } from '@/platform/http'
import { setBuyEntryMode } from '@/services/trades/buyEntryMode'
import { useUserStore } from '@/stores/user'
import { onPage } from '../../../tests/onPage'
import { useTrade } from './useTrade'

const fund: Partial<Asset> = { id: 'fund', code: '980101', type: 'fund', system_asset_id: 's1' }
const asset = shallowRef<Partial<Asset>>()
const prices: Record<string, number | undefined> = { '2026-03-05': 1.5, '2026-03-06': 2 }

/** Pending price requests by date, each with a function that sends the response. */
let waiting: Map<string, () => void>
let holds: boolean
const respondWithPrice = async (date: string) => {
  waiting.get(date)?.()
  await flushPromises()
}

async function respond({ url }: Request) {
  const { pathname, searchParams } = new URL(url)
  if (pathname.includes('/exchange-rates/')) {
    return Response.json({ rate: searchParams.get('date') === '2026-03-05' ? 7.15 : 7 })
  }
  if (pathname.includes('/trading-day-check')) return Response.json({ is_trading_day: true })
  if (pathname.includes('-dates')) {
    return Response.json({ dates: ['2026-03-05'], default_date: '2026-03-05' })
  }
  const date = searchParams.get('date') ?? searchParams.get('price_date') ?? ''
  if (holds) await new Promise<void>((resolve) => waiting.set(date, resolve))
  return Response.json({ has_price: prices[date] !== undefined, original_price: prices[date] ?? null })
}

let page: ReturnType<typeof onPage<ReturnType<typeof useTrade>>> | undefined
async function open(options: Partial<Parameters<typeof useTrade>[0]> = {}) {
  page?.leave()
  page = onPage(() => useTrade({ asset: () => asset.value, ...options }))
  await flushPromises()
  return page.result
}
const texts = ({ price, quantity, amount, fee }: Awaited<ReturnType<typeof open>>) =>
  [price, quantity, amount, fee].map(({ value }) => value)

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-06T10:00:00') })
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  setBuyEntryMode('shares')
  asset.value = fund
  waiting = new Map()
  holds = false
  setTransport(respond)
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
  vi.useRealTimers()
})

test("doesn't suggest a date before the opening position", async () => {
  for (const since of ['2026-03-04', '2026-03-06']) {
    asset.value = { ...fund, position_anchor_price_date: since }
    expect((await open()).date.value).toBe(since < '2026-03-05' ? '2026-03-05' : since)
  }
})

test('a late price fills an empty field, but never overwrites what was typed', async () => {
  const trade = await open()
  expect([trade.date.value, ...texts(trade)]).toEqual(['2026-03-05', '1.5', '', '', '0'])
  trade.quantity.value = '100'
  expect(texts(trade)).toEqual(['1.5', '100', '150.00', '0'])

  holds = true
  trade.date.value = '2026-03-06'
  expect(texts(trade)).toEqual(['', '100', '', '0'])
  trade.price.value = '1.8'
  await respondWithPrice('2026-03-06')
  expect(texts(trade)).toEqual(['1.8', '100', '180.00', '0'])
  // Another date has its own price, if it is known.
  trade.date.value = '2026-03-04'
  await respondWithPrice('2026-03-04')
  expect(trade.price.value).toBe('1.8')
  trade.date.value = '2026-03-05'
  await respondWithPrice('2026-03-05')
  expect(trade.price.value).toBe('1.5')
  trade.date.value = '2026-03-06'
  expect(trade.price.value).toBe('1.8')

  const pending = trade.applyPriceOfDay()
  await respondWithPrice('2026-03-06')
  await pending
  expect(texts(trade)).toEqual(['2', '100', '200.00', '0'])
})

test('a price that was typed before the date was suggested applies to that date', async () => {
  asset.value = undefined
  const trade = await open()
  trade.price.value = '1.8'
  asset.value = fund
  await flushPromises()
  expect([trade.date.value, trade.price.value]).toEqual(['2026-03-05', '1.8'])
  const shown = []
  for (const day of ['2026-03-06', '2026-03-05']) {
    trade.date.value = day
    await flushPromises()
    shown.push(trade.price.value)
  }
  expect(shown).toEqual(['2', '1.8'])
})

test('uses the exchange rate of the date for a foreign asset', async () => {
  asset.value = { ...fund, original_currency: 'USD' }
  const { date, exchange, settled } = await open()
  await settled()
  expect([date.value, exchange.rate.value]).toEqual(['2026-03-05', 7.15])
  date.value = '2026-03-06'
  await settled()
  expect(exchange.rate.value).toBe(7)
})

test('ignores the price of an earlier date or holding', async () => {
  const trade = await open()
  holds = true
  trade.date.value = '2026-03-06'
  trade.date.value = '2026-03-04'
  const late = [...waiting.values()]
  await respondWithPrice('2026-03-04')
  late.forEach((resolve) => resolve())
  await flushPromises()
  expect([trade.price.value, trade.priceOfDay.isMissing.value]).toEqual(['', true])

  trade.date.value = '2026-03-06'
  asset.value = { ...fund, id: 'other' }
  expect(trade.price.value).toBe('')
  const onSettled = vi.fn()
  void trade.settled().then(onSettled)
  await flushPromises()
  expect(onSettled).not.toHaveBeenCalled()
  await respondWithPrice('2026-03-06')
  expect([trade.price.value, onSettled.mock.calls.length]).toEqual(['2', 1])
})

test('switching the typed figure keeps the transaction, and a typed fee replaces the calculated one', async () => {
  asset.value = { ...fund, subscription_fee_rate: 1 }
  const trade = await open()
  trade.quantity.value = '1000'
  expect([texts(trade), trade.isFeeByRate.value]).toEqual([['1.5', '1000', '1515.00', '15.00'], true])
  trade.toggleEntryMode()
  expect(texts(trade)).toEqual(['1.5', '1000.0000', '1515.00', '15.00'])
  trade.fee.value = '0'
  expect(texts(trade)).toEqual(['1.5', '1010.0000', '1515.00', '0'])
  expect(trade.feeRateSuggestion.value).toMatchObject({ kind: 'update', display: '0', current: '1' })
  trade.changeType('sell')
  expect(texts(trade)).toEqual(['1.5', '1010.0000', '1515.00', '0'])
  trade.amount.value = '150'
  expect(texts(trade)).toEqual(['1.5', '100.0000', '150', '0'])
  trade.changeType('buy')
  expect(texts(trade)).toEqual(['1.5', '99.0067', '150', '1.49'])
  // A calculated fee only applies to purchases.
  trade.changeType('sell')
  expect(trade.fee.value).toBe('0')
})

test('switching to the amount and back keeps the typed quantity, unless something has changed', async () => {
  const trade = await open()
  trade.price.value = '1.6985'
  trade.quantity.value = '1234.56'
  trade.toggleEntryMode()
  expect(texts(trade)).toEqual(['1.6985', '1234.5599', '2096.90', '0'])
  trade.toggleEntryMode()
  expect(texts(trade)).toEqual(['1.6985', '1234.56', '2096.90', '0'])
  trade.toggleEntryMode()
  trade.price.value = '1.7'
  trade.toggleEntryMode()
  expect(texts(trade)).toEqual(['1.7', '1233.4706', '2096.90', '0'])
})

test('looks up a new asset in the catalogue, and no price for an order', async () => {
  asset.value = { code: 'LKSP', type: 'stock', market: '美股', original_currency: 'USD' }
  const trade = await open()
  expect([trade.date.value, trade.price.value, trade.exchange.rate.value]).toEqual(['2026-03-05', '1.5', 7])

  const calls: string[] = []
  setTransport((request) => {
    calls.push(request.url)
    return respond(request)
  })
  const dear = { ...fund, subscription_fee_rate: 1.5 }
  const order = await open({ asset: () => dear, orderDay: () => '2026-03-09' })
  order.amount.value = '1000'
  expect([order.date.value, ...texts(order)]).toEqual(['2026-03-09', '', '', '1000', '14.78'])
  order.fee.value = ''
  order.amount.value = '2000'
  expect([order.fee.value, calls]).toEqual(['', []])
  order.begin('sell')
  expect(texts(order)).toEqual(['', '', '', ''])
})

test('typing the quantity of an order keeps its amount until the price is known', async () => {
  const order = await open({ orderDay: () => '2026-03-09' })
  order.begin('buy', { price: '', leading: 'amount', size: '1000.00', fee: '' })
  order.quantity.value = '700'
  order.fee.value = '2'
  expect(texts(order)).toEqual(['', '700', '1000.00', '2'])
  order.price.value = '1.5'
  expect(texts(order)).toEqual(['1.5', '700', '1052.00', '2'])
})

test("removes an order's quantity with the typed price from which it was calculated", async () => {
  const order = await open({ orderDay: () => '2026-03-09' })
  order.begin('buy', { price: '', leading: 'amount', size: '1000.00', fee: '' })
  for (const typed of ['1', '1.', '1.6', '1.', '1', '']) order.price.value = typed
  expect(texts(order)).toEqual(['', '', '1000.00', ''])
})
