import type {
  DividendAnalysis,
  DividendCalendar,
  DividendEvent,
  DividendHistory,
  DividendPeriod,
  DividendTimelinePage,
  DividendTotals,
  PastDividend,
  RankedDividends,
  RankedShare,
} from '../../../src/api/dividends'
import { shareOf, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { readYear } from '../../input/body'
import { pageOf } from '../../input/paging'
import { findInstrument } from '../../market/instruments'
import { mainCurrency } from '../display'
import { groupBy } from '../groupBy'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { assetOf, dividendEvents, dueInDisplayCurrency } from './dividends'
import { allDividends } from './holdingDividends'
import type { HoldingDividend } from './matching'

/** An announced dividend isn't income yet, as the user may sell before the ex-dividend date. */
const isEarned = ({ today }: Account, exDate: string) => exDate <= today

const earnedEvents = (account: Account, dividends?: HoldingDividend[]) =>
  dividendEvents(account, dividends).filter(({ ex_date }) => isEarned(account, ex_date))

const total = (events: DividendEvent[]) => sum(events.map(({ amount }) => amount))
const displayTotal = (events: DividendEvent[]) => sum(events.map(({ display_amount }) => display_amount))
const eventsOfYear = (events: DividendEvent[], year: string | number) =>
  events.filter(({ ex_date }) => ex_date.startsWith(`${year}-`))

const totalsOf = ({ today }: Account, events: DividendEvent[]): DividendTotals => {
  const thisYear = eventsOfYear(events, today.slice(0, 4))
  return {
    total_earned: total(events),
    display_total_earned: displayTotal(events),
    this_year_earned: total(thisYear),
    display_this_year_earned: displayTotal(thisYear),
    total_count: events.length,
  }
}

/** Only this many dividends are returned with `sub_holdings`, to keep the response small. The page shows fewer. */
const maxComplete = 20

export function dividendAnalysis(account: Account): DividendAnalysis {
  const dividends = allDividends(account)
  const timeline = dividendEvents(account, dividends)
  const earned = timeline.filter(({ ex_date }) => isEarned(account, ex_date))
  const { total_count: _count, ...totals } = totalsOf(account, earned)
  return {
    ...totals,
    this_year_count: eventsOfYear(earned, account.today.slice(0, 4)).length,
    stats_start_date: earned.at(-1)?.ex_date ?? '',
    display_currency: mainCurrency(account),
    timeline: timeline.map((event, index) => (index < maxComplete ? event : { ...event, sub_holdings: [] })),
    asset_ranking: ranking(
      account,
      dividends.filter(({ exDate }) => isEarned(account, exDate)),
    ),
  }
}

/** All assets with dividends, the largest total first. */
function ranking(account: Account, dividends: HoldingDividend[]): RankedDividends[] {
  const toRankedShare = rankedShares(account)
  const assets = [...groupBy(dividends, assetOf).values()].map((group) => {
    const { book } = account
    const { holding } = group[0]!
    const parts = [...groupBy(group, (dividend) => dividend.holding.id).values()].map(toRankedShare)
    const add = (key: keyof EarnedTotals) => sum(parts.map((part) => part[key]))
    const earned: EarnedTotals = {
      earned: add('earned'),
      display_earned: add('display_earned'),
      this_year_earned: add('this_year_earned'),
      display_this_year_earned: add('display_this_year_earned'),
    }
    return { holding, name: book.nameOf(holding), parts, earned }
  })
  const whole = sum(assets.map(({ earned }) => earned.earned))
  const totalOfYear = sum(assets.map(({ earned }) => earned.this_year_earned))
  return assets
    .map(({ holding, name, parts, earned: { earned, display_earned, ...thisYear } }) => ({
      asset_id: holding.id,
      system_asset_id: holding.system_asset_id ?? '',
      asset_name: name,
      asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
      asset_type: holding.type,
      total_earned: earned,
      display_total_earned: display_earned,
      ...thisYear,
      ratio: shareOf(earned, whole),
      this_year_ratio: shareOf(thisYear.this_year_earned, totalOfYear),
      sub_holdings: parts
        .map((part) => ({
          ...part,
          ratio: shareOf(part.earned, earned),
          this_year_ratio: shareOf(part.this_year_earned, thisYear.this_year_earned),
        }))
        .sort((one, other) => other.earned - one.earned),
    }))
    .sort((one, other) => other.total_earned - one.total_earned)
}

type EarnedTotals = Pick<
  RankedShare,
  'earned' | 'display_earned' | 'this_year_earned' | 'display_this_year_earned'
>

/** Returns a function that adds up the dividends of one holding. */
function rankedShares(account: Account) {
  const { book, today } = account
  const displayDue = dueInDisplayCurrency(account)
  const names = portfolioNames(account)
  const cny = (dividends: HoldingDividend[]) => sum(dividends.map(({ due }) => due.cny))
  const totalDue = (dividends: HoldingDividend[]) => sum(dividends.map(displayDue))
  return (ofAsset: HoldingDividend[]): Omit<RankedShare, 'ratio' | 'this_year_ratio'> => {
    const { holding } = ofAsset[0]!
    const thisYear = ofAsset.filter(({ exDate }) => exDate.startsWith(today.slice(0, 4)))
    return {
      asset_id: holding.id,
      portfolio_name: names.get(holding.portfolio_id) ?? '',
      quantity: book.valuation(holding).quantity,
      earned: cny(ofAsset),
      display_earned: totalDue(ofAsset),
      this_year_earned: cny(thisYear),
      display_this_year_earned: totalDue(thisYear),
    }
  }
}

interface CalendarParams {
  view_type?: string
  year?: string
  start_year?: string
  end_year?: string
}

export function dividendCalendar(account: Account, params: CalendarParams): DividendCalendar {
  const events = earnedEvents(account)
  const display_currency = mainCurrency(account)
  if (params.view_type === 'year') {
    const first = readYear(params.start_year)
    const last = readYear(params.end_year)
    const years = Array.from(
      { length: Math.min(200, Math.max(0, last - first + 1)) },
      (_, index) => first + index,
    )
    const shown = events.filter(({ ex_date }) => years.includes(Number(ex_date.slice(0, 4))))
    return {
      years: years.map((year) => ({ year, ...period(eventsOfYear(events, year)) })),
      total: total(shown),
      display_total: displayTotal(shown),
      total_event_count: shown.length,
      display_currency,
    }
  }
  const year = eventsOfYear(events, readYear(params.year)).reverse()
  const totals = {
    year_total: total(year),
    display_year_total: displayTotal(year),
    year_event_count: year.length,
    display_currency,
  }
  const months = (from: number, to: number) => {
    const records = year.filter(({ ex_date }) => {
      const month = Number(ex_date.slice(5, 7))
      return month >= from && month <= to
    })
    return {
      ...period(records),
      records: records.map((event) => ({
        ...event,
        earned: event.amount,
        display_earned: event.display_amount,
      })),
    }
  }
  return params.view_type === 'quarter'
    ? {
        quarters: [1, 2, 3, 4].map((quarter) => ({ quarter, ...months(quarter * 3 - 2, quarter * 3) })),
        ...totals,
      }
    : {
        months: Array.from({ length: 12 }, (_, index) => ({
          month: index + 1,
          ...months(index + 1, index + 1),
        })),
        ...totals,
      }
}

const period = (events: DividendEvent[]): DividendPeriod => ({
  has_dividend: events.length > 0,
  total: total(events),
  display_total: displayTotal(events),
  event_count: events.length,
})

export function dividendTimeline(
  account: Account,
  { page, page_size, year }: { page?: string; page_size?: string; year?: string },
): DividendTimelinePage {
  const all = dividendEvents(account)
  const events = year ? eventsOfYear(all, readYear(year)) : all
  return {
    items: pageOf(events, page, page_size),
    total: events.length,
    announced: events.filter(({ ex_date }) => !isEarned(account, ex_date)).length,
    display_currency: mainCurrency(account),
  }
}

export function dividendHistory(account: Account, systemAssetId: string): DividendHistory {
  const ofAsset = allDividends(account).filter(({ holding }) => holding.system_asset_id === systemAssetId)
  const events = earnedEvents(account, ofAsset)
  const held = account.book.holdings().find((holding) => holding.system_asset_id === systemAssetId)
  const years = groupBy(events, ({ ex_date }) => ex_date.slice(0, 4))
  return {
    system_asset_id: systemAssetId,
    asset_name: account.book.nameOf(held),
    asset_code: findInstrument(systemAssetId)?.code ?? '',
    asset_type: held?.type,
    display_currency: mainCurrency(account),
    summary: totalsOf(account, events),
    yearly_groups: [...years].map(([year, records]) => ({
      year: Number(year),
      year_total: total(records),
      display_year_total: displayTotal(records),
      year_count: records.length,
      records: records.map(pastDividend),
    })),
  }
}

function pastDividend(event: DividendEvent): PastDividend {
  const { ex_date, cash_div_tax, original_currency, quantity, amount, display_amount, sub_holdings } = event
  const source = event.is_manual ? 'manual' : 'system'
  return { ex_date, source, cash_div_tax, original_currency, quantity, amount, display_amount, sub_holdings }
}
