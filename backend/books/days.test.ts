// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Asset } from '../../src/records/assets'
import type { Portfolio } from '../../src/records/portfolios'
import type { Transaction } from '../../src/records/trades'
import { createBackend, type Backend } from '../app'

/** What the books say as days go by. */
let backend: Backend
let token: string
let portfolio_id: string

const setDay = (day: string) => vi.setSystemTime(new Date(`${day}T10:00:00+08:00`))

async function ask<Answer>(method: string, path: string, body?: object, expected = 200): Promise<Answer> {
  const headers = new Headers(token ? { Authorization: `Bearer ${token}` } : {})
  const url = `http://127.0.0.1/api/v1${path}`
  const response = await backend.fetch(new Request(url, { method, headers, body: JSON.stringify(body) }))
  const answer: unknown = await response.json()
  expect({ path, status: response.status, answer }).toMatchObject({ path, status: expected })
  return answer as Answer
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  setDay('2026-03-02')
  backend = createBackend({ file: ':memory:', loginCode: '123456' })
  token = ''
  const identity = '13900007777'
  await ask('POST', '/otp/send', { receiver: identity, purpose: 'login' })
  const signIn = { identity, code: '123456' }
  token = (await ask<{ access_token: string }>('POST', '/auth/login/otp', signIn)).access_token
  portfolio_id = (await ask<Portfolio>('POST', '/portfolios/', { name: '测试' })).id
})
afterEach(() => {
  backend.close()
  vi.useRealTimers()
})

const addCustom = (more: object) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, is_custom: true, name: '活期', ...more })
const addFund = (quantity: number) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, system_asset_id: 'a-980101-otc', quantity })
const priceOn = async ({ id }: Asset, date: string) =>
  (await ask<{ original_price: number }>('GET', `/assets/${id}/snapshot-price?date=${date}`)).original_price
const valueOf = async (asset: Asset) => (await ask<Asset>('GET', `/assets/${asset.id}`)).original_amount

test("an order of a Saturday is booked on Monday's price and day, whoever asks first", async () => {
  const deposit = await addCustom({ original_amount: 5000 })
  const fund = await addFund(1000)
  setDay('2026-03-07')
  await ask('POST', '/pending-transactions/', {
    ...{ asset_id: fund.id, direction: 'buy', nav_date: '2026-03-07', amount: 1001, fee: 1 },
    linked_asset_id: deposit.id,
  })
  setDay('2026-03-09')
  expect(await valueOf(deposit)).toBe(5000)

  setDay('2026-03-10')
  // Nobody looked at the waiting orders: the total alone is asked for.
  const home = await ask<{ totalAssets: number }>('GET', '/assets/home-stats')
  const price = await priceOn(fund, '2026-03-09')
  const bought = Math.round((1000 / price) * 100) / 100
  const worth = Math.round((1000 + bought) * price * 100) / 100
  expect(home.totalAssets).toBeCloseTo(3999 + worth, 2)
  const [order] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${fund.id}&type=buy`)
  expect(order).toMatchObject({ date: '2026-03-09T00:00:00', quantity: bought, original_amount: 1001 })
  const [paid] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${deposit.id}&type=sell`)
  expect(paid).toMatchObject({ date: '2026-03-09T00:00:00', original_amount: 1001 })

  // What was bought at Monday's price earned nothing on Monday.
  const friday = await priceOn(fund, '2026-03-06')
  const { holding_pnl } = await ask<Asset>('GET', `/assets/${fund.id}`)
  expect(holding_pnl).toBeCloseTo(1000 * (price - friday), 2)
})
