import type { DividendBrief, DividendEvent, DividendShare } from '../../../src/records/dividends'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { shiftDate, toDate, toDay, tradingDayBefore } from '../../market/calendar'
import { exchangeRate } from '../../market/currencies'
import { findInstrument, type Instrument } from '../../market/instruments'
import { dividendsBetween, isMoneyMarketFund, type DividendEvent as MarketEvent } from '../../market/prices'
import { groupBy, mainCurrency, showIn, sum } from '../display'
import type { Holding } from '../holding'
import { listPortfolios } from '../portfolios/portfolioRecord'

/** Dividends are announced so many days ahead. */
const announced = 45
/** An entry within these days of the payment is that dividend. */
const nearPayment = 20

/** The dividends of all holdings between two dates, each once, the newest first. */
export function dividendEvents(account: Account, from: string, to: string): DividendEvent[] {
  const listed = account.book.holdings().filter(({ system_asset_id }) => system_asset_id)
  const events = [...groupBy(listed, ({ system_asset_id }) => system_asset_id!)].flatMap(([id, holdings]) => {
    const instrument = findInstrument(id)
    if (!instrument || isMoneyMarketFund(instrument)) return []
    return dividendsBetween(instrument, from, to).flatMap(
      (event) => eventOf(account, instrument, holdings, event) ?? [],
    )
  })
  return events.sort((one, other) => other.ex_date.localeCompare(one.ex_date))
}

/** Whoever held the units on the day before the ex-dividend date gets the dividend. */
function eventOf(
  account: Account,
  instrument: Instrument,
  holdings: Holding[],
  { exDate, payDate, perUnit }: MarketEvent,
): DividendEvent | undefined {
  const { book, today } = account
  const currency = mainCurrency(account)
  const names = new Map(listPortfolios(account).map(({ id, name }) => [id, name]))
  const record_date = toDate(tradingDayBefore(instrument.market, toDay(exDate)))
  const rate = exchangeRate(instrument.currency, payDate < today ? payDate : today)
  const shares = holdings.flatMap((holding): DividendShare[] => {
    const quantity = book.valuation(holding).steps.findLast(({ date }) => date < exDate)?.quantity ?? 0
    if (quantity <= 0) return []
    const own = round(quantity * perUnit, 2)
    const money = { own, cny: round(own * rate, 2) }
    return [
      {
        asset_id: holding.id,
        portfolio_name: names.get(holding.portfolio_id) ?? '',
        quantity,
        earned: money.cny,
        display_earned: showIn(currency, money, holding, today),
        settled_earned: holding.is_hk_connect ? money.cny : own,
        has_recorded: isRecorded(account, holding, exDate, payDate),
      },
    ]
  })
  const [first] = shares
  if (!first) return undefined
  const status = payDate > today ? 'upcoming' : shares.every(({ has_recorded }) => has_recorded)
  return {
    asset_id: first.asset_id,
    asset_name: book.nameOf(book.holding(first.asset_id)),
    asset_code: instrument.code,
    asset_type: instrument.type,
    ex_date: exDate,
    record_date,
    pay_date: payDate,
    cash_div_tax: perUnit,
    quantity: round(
      shares.reduce((total, { quantity }) => total + quantity, 0),
      4,
    ),
    amount: sum(shares.map(({ earned }) => earned)),
    display_amount: sum(shares.map(({ display_earned }) => display_earned)),
    original_currency: instrument.currency,
    status: typeof status === 'string' ? status : status ? 'recent' : 'unrecorded',
    sub_holdings: shares,
  }
}

const isRecorded = ({ book }: Account, { id }: Holding, exDate: string, payDate: string) =>
  book
    .entries(id)
    .some(
      ({ type, date }) => type === 'dividend' && date >= exDate && date <= shiftDate(payDate, nearPayment),
    )

export function dividendBrief(account: Account): DividendBrief {
  const { today } = account
  const events = dividendEvents(account, shiftDate(today, -180), shiftDate(today, announced))
  const having = (status: string) => events.filter((event) => event.status === status)
  const unrecorded = having('unrecorded')
  return {
    has_data: events.length > 0,
    // What waits for its owner comes first.
    events: [...unrecorded, ...having('upcoming').reverse(), ...having('recent')].slice(0, 10),
    unrecorded,
    unrecorded_count: unrecorded.flatMap(({ sub_holdings }) =>
      sub_holdings.filter(({ has_recorded }) => !has_recorded),
    ).length,
    upcoming: having('upcoming'),
    recent: having('recent'),
    display_currency: mainCurrency(account),
  }
}
