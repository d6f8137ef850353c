import { newestFirst, shiftDays } from '../../../src/api/days'
import type { DividendBrief, DividendEvent, DividendShare } from '../../../src/api/dividends'
import { shareOf, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { tradingDateBefore } from '../../market/calendar'
import { findInstrument } from '../../market/instruments'
import { mainCurrency, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { allDividends } from './holdingDividends'
import type { HoldingDividend } from './matching'

/** In days. For this long, a dividend is listed as recent, and the user is asked to record it. */
const recent = 365

/** The key that all holdings of an asset share. */
export const assetOf = ({ holding }: HoldingDividend) => holding.system_asset_id ?? holding.id

/** All dividends, newest first. Those of the same asset in several portfolios are combined. */
export function dividendEvents(account: Account, dividends = allDividends(account)): DividendEvent[] {
  const toSharePart = shares(account)
  let before: HoldingDividend | undefined
  let index = 0
  const groups = groupBy(dividends, (dividend) => {
    // A holding can have two dividends on one day, which aren't combined.
    const isAnother = before?.holding === dividend.holding && before.exDate === dividend.exDate
    index = isAnother ? index + 1 : 0
    before = dividend
    return `${dividend.exDate} ${assetOf(dividend)} ${index || ''}`
  })
  return [...groups.values()]
    .map((group) => eventOf(account, group, group.map(toSharePart)))
    .sort(newestFirst(({ ex_date }) => ex_date))
}

/** Converts dividends to the display currency, at the exchange rate of the ex-dividend date. */
export function dueInDisplayCurrency(account: Account): (dividend: HoldingDividend) => number {
  const currency = mainCurrency(account)
  const { today } = account
  return ({ due, holding, exDate }) =>
    toDisplayCurrency(currency, due, holding, exDate < today ? exDate : today)
}

function shares(account: Account): (dividend: HoldingDividend) => DividendShare {
  const displayDue = dueInDisplayCurrency(account)
  const names = portfolioNames(account)
  return (dividend) => {
    const { id, holding, quantity, due, entry } = dividend
    return {
      dividend_id: id,
      asset_id: holding.id,
      portfolio_name: names.get(holding.portfolio_id) ?? '',
      quantity,
      earned: due.cny,
      display_earned: displayDue(dividend),
      ratio: 100,
      settled_earned: holding.is_hk_connect ? due.cny : due.own,
      has_recorded: entry !== undefined,
    }
  }
}

function eventOf({ book, today }: Account, group: HoldingDividend[], parts: DividendShare[]): DividendEvent {
  const [{ holding, exDate, payDate, perUnit, currency, isManual }] = group as [HoldingDividend]
  const instrument = findInstrument(holding.system_asset_id)
  const amount = sum(parts.map(({ earned }) => earned))
  const isWaiting = exDate >= shiftDays(today, -recent) && group.some((each) => !each.isManual && !each.entry)
  return {
    asset_id: holding.id,
    system_asset_id: holding.system_asset_id ?? '',
    asset_name: book.nameOf(holding),
    asset_code: instrument?.code ?? '',
    asset_type: holding.type,
    ex_date: exDate,
    record_date: instrument && !isManual ? tradingDateBefore(instrument.market, exDate) : '',
    pay_date: payDate,
    cash_div_tax: perUnit,
    quantity: sum(
      parts.map(({ quantity }) => quantity),
      4,
    ),
    amount,
    display_amount: sum(parts.map(({ display_earned }) => display_earned)),
    original_currency: currency,
    status: payDate > today ? 'upcoming' : isWaiting ? 'unrecorded' : 'recent',
    is_manual: isManual,
    sub_holdings: parts
      .map((part) => ({ ...part, ratio: shareOf(part.earned, amount) }))
      .sort((one, other) => other.earned - one.earned),
  }
}

export function dividendBrief(account: Account): DividendBrief {
  const since = shiftDays(account.today, -recent)
  const events = dividendEvents(account).filter(({ ex_date }) => ex_date >= since)
  const withStatus = (status: string) => events.filter((event) => event.status === status)
  // Oldest first, the order for recording them: a reinvested dividend increases the next one.
  const unrecorded = withStatus('unrecorded').reverse()
  return {
    has_data: events.length > 0,
    events: [...unrecorded, ...withStatus('upcoming').reverse(), ...withStatus('recent')].slice(0, 10),
    unrecorded,
    unrecorded_count: unrecorded.flatMap(({ sub_holdings }) =>
      sub_holdings.filter(({ has_recorded }) => !has_recorded),
    ).length,
    upcoming: withStatus('upcoming'),
    recent: withStatus('recent'),
    display_currency: mainCurrency(account),
  }
}
