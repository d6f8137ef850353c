import { daysBetween, toDate, toDay, weekday } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { RecurringHistory } from '../../../src/api/simpleTransactions'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readInteger, readNumber, type Body } from '../../input/body'
import { isTradingDay, tradingDayAfter, type Calendar } from '../../market/calendar'
import { findInstrument } from '../../market/instruments'
import { publishedPrice } from '../../market/prices'
import { calendarOf, requireHolding, unitsFor } from '../holding'

/** The first day with market prices. The user's own funds start with their first known price. */
const firstPrice = '2014-02-07'
const maxDays = 366

/** The days on which a recurring plan would have run. A day without trading is replaced by the next trading day. */
function executionDays(market: Calendar, body: Body, from: string, to: string): string[] {
  const frequency = oneOf(body.frequency, ['daily', 'weekly', 'biweekly', 'monthly'], '频率')
  const wantedWeekday = readInteger(body.day_of_week, '执行日', 1, 5) ?? 1
  const monthDay = readInteger(body.day_of_month, '执行日', 1, 31) ?? 1
  const days = new Set<string>()
  let weeks = 0
  for (let day = toDay(from); day <= toDay(to); day++) {
    const isDue =
      frequency === 'daily'
        ? isTradingDay(market, day)
        : frequency === 'monthly'
          ? Number(toDate(day).slice(8)) === monthDay
          : weekday(day) === wantedWeekday && (frequency === 'weekly' || weeks++ % 2 === 0)
    if (!isDue) continue
    const traded = isTradingDay(market, day) ? day : tradingDayAfter(market, day)
    if (traded <= toDay(to)) days.add(toDate(traded))
  }
  return [...days]
}

/** Generates the transactions of a regular purchase or sale, without saving them. */
export function recurringHistory(account: Account, body: Body): RecurringHistory {
  const holding = requireHolding(account, body.asset_id)
  const instrument = findInstrument(holding.system_asset_id)
  const direction = oneOf(body.direction, ['buy', 'sell'], '方向')
  const mode = oneOf(body.mode, ['full', 'simple'], '数据用途')
  const from = readDate(body.start_date, '开始日期')
  const to = readDate(body.end_date, '结束日期')
  const amount = readNumber(body.amount, '金额') ?? 0
  const fee = readNumber(body.fee, '手续费') ?? 0
  if (amount <= 0) fail(422, '请输入每期金额')
  if (fee < 0 || fee >= amount) fail(422, '手续费必须小于每期金额')
  if (to < from) fail(422, '结束日期不能早于开始日期')
  if (daysBetween(from, to) > maxDays) fail(422, '日期范围不能超过 1 年')
  const begin = from < firstPrice ? firstPrice : from
  const end = to > account.today ? account.today : to
  const nothing = { total: 0, skipped_count: 0, first_date: '', last_date: '', total_amount: 0 }

  const days = end < begin ? [] : executionDays(calendarOf(holding), body, begin, end)
  const recordedDates = new Set(
    account.book.entries(holding.id).flatMap(({ type, date }) => (type === direction ? date : [])),
  )
  const free = days.filter((day) => !recordedDates.has(day))
  const skipped = days.filter((day) => recordedDates.has(day)).map((tx_date) => ({ tx_date }))
  const items = free.flatMap((tx_date): RecurringHistory['items'] => {
    if (mode === 'simple') return [{ tx_date, amount, fee }]
    const price = instrument && publishedPrice(instrument, tx_date, account.today)
    if (!price) return []
    const net = direction === 'buy' ? amount - fee : amount
    return [{ tx_date, amount, price, quantity: unitsFor(holding, net, price), fee }]
  })
  const priced = mode === 'full' && items[0] && items[0].tx_date > free[0]! ? items[0].tx_date : firstPrice
  const coverage = { clamped: from < priced, net_value_first_date: priced }
  if (free.length && !items.length) {
    return { summary: nothing, items: [], fallback_reason: 'no_history', skipped, coverage }
  }
  const summary = {
    total: items.length,
    skipped_count: skipped.length,
    first_date: items[0]?.tx_date ?? '',
    last_date: items.at(-1)?.tx_date ?? '',
    total_amount: round(items.length * amount, 2),
  }
  return { summary, items, fallback_reason: null, skipped, coverage }
}
