import { daysBetween, oldestFirst, shiftDays } from '../../../src/api/days'
import type { DividendForecast, ForecastDividend } from '../../../src/api/dividends'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { dividendsBetween } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import { mainCurrency, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { pricedInstrument } from '../holding'
import { allDividends } from './holdingDividends'
import type { HoldingDividend } from './matching'

/** By how many days the date of an annual dividend can vary. */
const maxShift = 42

interface Payment {
  date: string
  /** In the asset's currency. */
  perUnit: number
}

/**
 * The payments of one year, oldest first. Each annual payment is included exactly once, although a year may contain
 * two (if one was early) or none (if it is late).
 */
export function yearOfPayments(payments: Payment[], today: string): Payment[] {
  const since = shiftDays(today, -365 - maxShift)
  const recent = payments.filter(({ date }) => date > since && date <= today)
  let first = 0
  let last = recent.length - 1
  while (first < last && daysBetween(recent[first]!.date, recent[last]!.date) >= 365 - maxShift) {
    first += 1
    last -= 1
  }
  return recent.slice(first)
}

/** The dividends in the market data, corrected and completed by the user's records. */
function paymentsOf(holding: Holding, recorded: HoldingDividend[], today: string): Payment[] {
  const instrument = pricedInstrument(holding)
  const payments = new Map(
    (instrument ? dividendsBetween(instrument, shiftDays(today, -365 - maxShift), today) : []).map(
      ({ exDate, perUnit }) => [exDate, perUnit],
    ),
  )
  // Two dividends of one holding on one day are added up. Those of several holdings of an asset are the same
  // dividend.
  const paid = new Map<string, number>()
  for (const { exDate, currency, due, quantity, perUnit, holding: paidHolding } of recorded) {
    if (perUnit <= 0) continue
    const day = `${paidHolding.id} ${exDate}`
    const amountPerUnit = currency === holding.original_currency ? perUnit : due.own / quantity
    paid.set(day, (paid.get(day) ?? 0) + amountPerUnit)
    payments.set(exDate, paid.get(day)!)
  }
  return [...payments].map(([date, perUnit]) => ({ date, perUnit })).sort(oldestFirst(({ date }) => date))
}

export function dividendForecast(account: Account): DividendForecast {
  const { book, today } = account
  const currency = mainCurrency(account)
  const dividends = groupBy(allDividends(account), ({ holding }) => holding.id)
  const held = book
    .holdings()
    .filter((holding) => pricedInstrument(holding) && !book.valuation(holding).cleared)
  const items = [...groupBy(held, ({ system_asset_id }) => system_asset_id!).values()].map(
    (holdings): ForecastDividend => {
      const [first] = holdings as [Holding]
      const recorded = holdings.flatMap(({ id }) => dividends.get(id) ?? [])
      const payments = yearOfPayments(paymentsOf(first, recorded, today), today)
      const perUnit = payments.reduce((all, payment) => all + payment.perUnit, 0)
      const money = holdings.map((holding) => {
        const { quantity, rate } = book.valuation(holding)
        const due = round(quantity * perUnit, 2)
        const dueAmounts = { own: due, cny: round(due * rate, 2) }
        return { cny: dueAmounts.cny, shown: toDisplayCurrency(currency, dueAmounts, holding, today) }
      })
      return {
        asset_name: book.nameOf(first),
        asset_code: findInstrument(first.system_asset_id)?.code ?? '',
        original_currency: first.original_currency,
        avg_div_per_share: payments.length ? round(perUnit / payments.length, 4) : 0,
        forecast_amount: sum(money.map(({ cny }) => cny)),
        display_forecast_amount: sum(money.map(({ shown }) => shown)),
        annual_frequency: payments.length,
      }
    },
  )
  const paying = items.filter(({ annual_frequency }) => annual_frequency > 0)
  return {
    total_forecast: sum(items.map(({ forecast_amount }) => forecast_amount)),
    display_total_forecast: sum(items.map(({ display_forecast_amount }) => display_forecast_amount)),
    frequency_median: median(paying.map(({ annual_frequency }) => annual_frequency)),
    holding_count: paying.length,
    no_dividend_count: items.length - paying.length,
    display_currency: currency,
    items: items.sort((one, other) => other.forecast_amount - one.forecast_amount),
  }
}

function median(figures: number[]): number {
  const sorted = figures.toSorted((one, other) => one - other)
  const middle = sorted.length / 2
  return sorted.length ? (sorted[Math.ceil(middle) - 1]! + sorted[Math.floor(middle)]!) / 2 : 0
}
