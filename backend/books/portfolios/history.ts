import { toDate, toDay } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { PortfolioDay, PortfolioDayHolding } from '../../../src/api/portfolios'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund, priceOn } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Book } from '../book'
import { mainCurrency, toDisplayCurrency } from '../display'
import type { Money } from '../position'
import { unitGrowth } from '../valuation'
import { holdingsOf } from './portfolioRecord'

interface DayState {
  quantity: number
  value: Money
}

/** Whether the holding has a new price on that date, or was changed by the user. */
const isRecorded = (book: Book, holding: Holding, date: string): boolean =>
  book.days(holding).has(date) || book.valuation(holding).steps.some((step) => step.date === date)

/**
 * Returns a function that gives the state of a holding on a date; call it with ascending dates. On days without a
 * price, the last one applies. Today's state is the same as on the portfolio's page.
 */
function stateByDate({ book, today }: Account, holding: Holding): (date: string) => DayState | undefined {
  const now = book.valuation(holding)
  const { steps } = now
  const { days, quantity, value } = book.days(holding)
  const instrument = findInstrument(holding.system_asset_id)
  // Money-market funds pay income in units, also while the market is closed.
  const growth = instrument && isMoneyMarketFund(instrument) && unitGrowth(instrument, today)
  // Uses the exchange rate of the date, even if the price is older.
  const toMoney = (date: string, own: number): Money => ({
    own: round(own, 2),
    cny: round(own * exchangeRate(holding.original_currency, date), 2),
  })
  let priced = 0
  let changed = 0
  let changedOn = 0
  return (date) => {
    if (date === today) return now
    const day = toDay(date)
    while (priced < days.length && days[priced]! <= day) priced++
    while (changed < steps.length && steps[changed]!.date <= date) changedOn = toDay(steps[changed++]!.date)
    if (!growth && priced && days[priced - 1]! >= changedOn) {
      const last = priced - 1
      const held = quantity[last]!
      // In CNY, the value is the same until the next price.
      if (days[last] === day || holding.original_currency === 'CNY')
        return { quantity: held, value: { own: value.own[last]!, cny: value.cny[last]! } }
      return { quantity: held, value: toMoney(date, held * priceOn(instrument!, date)) }
    }
    if (!changed) return undefined
    // For custom assets, money-market funds, and purchases on a day without trading, the value is calculated from the
    // last change.
    const step = steps[changed - 1]!
    const held = growth ? round(step.quantity * growth(step.date, date), 2) : step.quantity
    const own = instrument ? held * priceOn(instrument, date) : held
    return { quantity: held, value: toMoney(date, own) }
  }
}

/** Newest first. */
export function portfolioHistory(account: Account, portfolioId: string): PortfolioDay[] {
  const { book } = account
  const display_currency = mainCurrency(account)
  const holdings = holdingsOf(book, portfolioId)
  const recorded = new Set<number>()
  for (const holding of holdings) {
    for (const day of book.days(holding).days) recorded.add(day)
    for (const { date } of book.valuation(holding).steps) recorded.add(toDay(date))
  }
  const days = Array.from(Int32Array.from(recorded).sort(), (day) => ({
    date: toDate(day),
    assetCount: 0,
    totalAmount: 0,
    display_currency,
    display_amount: 0,
  }))
  for (const holding of holdings) {
    const stateOn = stateByDate(account, holding)
    for (const day of days) {
      const value = stateOn(day.date)?.value
      if (!value?.own) continue
      day.assetCount++
      day.totalAmount += value.cny
      day.display_amount += toDisplayCurrency(display_currency, value, holding, day.date)
    }
  }
  for (const day of days) {
    day.totalAmount = round(day.totalAmount, 2)
    day.display_amount = round(day.display_amount, 2)
  }
  return days.reverse()
}

/** The holdings on a day with entries or prices, the largest first. Empty on other days. */
export function portfolioDay(account: Account, portfolioId: string, date: string): PortfolioDayHolding[] {
  const { book } = account
  const isDay = holdingsOf(book, portfolioId).some((holding) => isRecorded(book, holding, date))
  return isDay ? heldOn(account, portfolioId, date) : []
}

/** The holdings of a portfolio on any date. */
export function heldOn(account: Account, portfolioId: string, date: string): PortfolioDayHolding[] {
  const { book } = account
  const display_currency = mainCurrency(account)
  return holdingsOf(book, portfolioId)
    .flatMap((holding): PortfolioDayHolding[] => {
      const state = stateByDate(account, holding)(date)
      if (!state?.value.own) return []
      const { quantity, value } = state
      return [
        {
          id: holding.id,
          assetName: book.nameOf(holding),
          assetCode: findInstrument(holding.system_asset_id)?.code ?? '',
          isCustom: !holding.system_asset_id,
          // Custom assets have no quantity.
          quantity: holding.system_asset_id ? quantity : null,
          amount: value.cny,
          display_currency,
          display_amount: toDisplayCurrency(display_currency, value, holding, date),
        },
      ]
    })
    .sort((one, other) => other.amount - one.amount)
}
