import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openAccounts } from '../../backend/accounts/openAccounts'
import { samplePhone } from '../../backend/accounts/users'
import { createBackend } from '../../backend/app'
import { ensureCashAccount } from '../../backend/books/cash/cash'
import { bookDividend } from '../../backend/books/dividends/booking'
import { allDividends } from '../../backend/books/dividends/holdingDividends'
import { readEntry } from '../../backend/books/trades/readEntry'
import { recordEntry } from '../../backend/books/trades/recording'
import { createClock } from '../../backend/market/clock'
import { fillSampleHousehold } from '../../backend/sample/sample'
import { openStore } from '../../backend/storage/store'
import { shiftDays } from '../../src/api/days'
import type { Row } from './table'

const today = '2026-06-30'
const pastDay = '2026-03-17'
/** The days over which the transactions are spread. */
const years = 3 * 365
const budget = 50
const rounds = 40
/** Warms up first, as the code of a running backend is already compiled. */
const roundsBefore = 20

/** The CPU time of responses right after a write, at the 95th percentile, for a large ledger and a tenth of it. */
export async function benchBooks(): Promise<Row[]> {
  const small = await measure(50, 2000)
  const large = await measure(500, 20000)
  return Object.entries(large).flatMap(([what, app]) => [
    { what: `${what}, 50 holdings with 2,000 transactions`, app: small[what]!, unit: 'ms' as const },
    {
      what: `${what}, 500 holdings with 20,000 transactions`,
      app,
      unit: 'ms' as const,
      // No budget: the first response reads the whole ledger from disk.
      budget: what.startsWith('first') ? undefined : budget,
    },
  ])
}

/**
 * Copies the sample account's holdings several times, adds small purchases until there are enough transactions, and
 * records all dividends.
 */
function fillDatabase(file: string, holdings: number, transactions: number) {
  createBackend({ file, today, sampleAccount: true }).close()
  const store = openStore(file)
  const owner = store.ownerOf('identities', `phone:${samplePhone}`)!
  const account = openAccounts(store, createClock(today))(owner)
  while (account.count('assets') < holdings) fillSampleHousehold(account)
  const funds = account.book.holdings().filter(({ type }) => type === 'fund')
  const cash_account_id = ensureCashAccount(account, 'CNY').id
  store.transaction(() => {
    for (let count = account.count('transactions'); count < transactions; count++) {
      const date = shiftDays(today, -(count % years))
      const buy = { type: 'buy', date, quantity: 1, original_amount: 1.5 }
      const fund = funds[count % funds.length]!
      recordEntry(account, readEntry(account, { ...buy, asset_id: fund.id }), { cash_account_id })
    }
    for (const dividend of allDividends(account)) {
      if (dividend.entry || dividend.payDate > today || !dividend.due.own) continue
      bookDividend(account, { dividend, mode: 'cash', due: dividend.due, funding: {} })
    }
  })
  store.close()
}

async function measure(holdings: number, transactions: number): Promise<Record<string, number>> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const file = join(folder, 'books.db')
  fillDatabase(file, holdings, transactions)
  const backend = createBackend({ file, today, loginCode: '123456' })
  let token = ''
  /** Doesn't parse the response, as that is the client's work. */
  async function send(method: string, path: string, body?: unknown): Promise<ArrayBuffer> {
    const request = new Request(`http://127.0.0.1/api/v1${path}`, {
      method,
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    })
    const response = await backend.fetch(request)
    if (!response.ok) throw new Error(`${method} ${path}: ${response.status}`)
    return response.arrayBuffer()
  }
  async function request<Data>(...call: Parameters<typeof send>): Promise<Data> {
    return JSON.parse(Buffer.from(await send(...call)).toString()) as Data
  }
  await request('POST', '/otp/send', { receiver: samplePhone, purpose: 'login' })
  const proof = { identity: samplePhone, code: '123456' }
  token = (await request<{ access_token: string }>('POST', '/auth/login/otp', proof)).access_token

  const cpuTimeOf = async (call: () => Promise<unknown>) => {
    const before = process.cpuUsage()
    await call()
    const { user, system } = process.cpuUsage(before)
    return (user + system) / 1000
  }
  const firstTimes = {
    'first home figures after a start': await cpuTimeOf(() => send('GET', '/assets/home-stats')),
    'first profits of all years': await cpuTimeOf(() => send('GET', '/analysis/profit/calendar/yearly')),
  }

  const [portfolio] = await request<{ id: string }[]>('GET', '/portfolios/')
  const assets = await request<{ id: string; type: string }[]>(
    'GET',
    `/assets/?portfolio_id=${portfolio!.id}`,
  )
  const buy = { asset_id: assets.find(({ type }) => type === 'fund')!.id, type: 'buy', date: today }
  const trade = () => send('POST', '/transactions/', { ...buy, quantity: 1, original_amount: 1.5 })
  const calls: Record<string, () => Promise<unknown>> = {
    'recording a buy': trade,
    'cash accounts': () => send('GET', '/cash/summary'),
    'home figures': () => send('GET', '/assets/home-stats'),
    'portfolio list': () => send('GET', '/portfolios/'),
    'all holdings': () => send('GET', '/assets/'),
    'trend of a year': () => send('GET', '/assets/trend?time_range=1y'),
    'all dividends': () => send('GET', '/analysis/dividends/'),
    'allocation with industries': () => send('GET', '/analysis/configuration/'),
    'shares within funds': () => send('GET', '/analysis/configuration/equity'),
    'cost of an index': () => send('GET', '/index-analysis/990300.SH'),
    'profits of one day': () => send('GET', `/analysis/profit/daily-detail?date=${pastDay}`),
    'history of a portfolio': () => send('GET', `/portfolios/${portfolio!.id}/history`),
    'profits of a month': () => send('GET', '/analysis/profit/calendar?year=2026&month=6'),
    'profits of all years': () => send('GET', '/analysis/profit/calendar/yearly'),
    'trend of all profits': () => send('GET', '/analysis/profit/trend?range=all&metric=cumulative'),
  }
  const times: Record<string, number[]> = Object.fromEntries(Object.keys(calls).map((what) => [what, []]))
  for (let round = -roundsBefore; round < rounds; round++) {
    for (const [what, call] of Object.entries(calls)) {
      await trade()
      const time = await cpuTimeOf(call)
      if (round >= 0) times[what]!.push(time)
    }
  }
  backend.close()
  rmSync(folder, { recursive: true })
  const percentile95 = (values: number[]) =>
    values.toSorted((a, b) => a - b)[Math.ceil(values.length * 0.95) - 1]!
  const usual = Object.fromEntries(
    Object.entries(times).map(([what, values]) => [what, percentile95(values)]),
  )
  return { ...firstTimes, ...usual }
}
