import type { IndexOverview, IndexOverviewItem, IndexPerformance } from '../../../src/api/indexes'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import type { Body } from '../../input/body'
import { indexes, type Index } from '../../market/indexes'
import { latestLevel, levelOn } from '../../market/indexLevels'
import type { Holding } from '../../schema/assets'
import type { StoredIndexView } from '../../schema/indexes'
import { mainCurrency } from '../display'
import { groupBy } from '../groupBy'
import { totalValue } from '../totals'
import { rangeStart } from '../trend'
import { indexOfHolding, requireIndex } from './members'

export const viewOf = (account: Account, { code }: Index): StoredIndexView =>
  account.get('index_views', code) ?? { is_hidden: false, force_show: false }

/** In percent. */
export const changeBetween = (before: { close: number } | undefined, after: { close: number }) =>
  before ? round((after.close / before.close - 1) * 100, 2) : null

const windows = { week_1: '7d', month_1: '1m', month_6: '6m', year_1: '1y' } as const

export const performanceOf = (index: Index, today: string): IndexPerformance =>
  Object.fromEntries(
    Object.entries(windows).map(([name, range]) => [
      name,
      changeBetween(levelOn(index, rangeStart(range, today)), latestLevel(index, today)),
    ]),
  )

function overviewItem(account: Account, index: Index, members: Holding[]): IndexOverviewItem {
  const { book, today } = account
  const { is_hidden, force_show } = viewOf(account, index)
  const has_position = members.some((holding) => !book.valuation(holding).cleared)
  const currency = mainCurrency(account)
  const value = totalValue(book, members, currency, today)
  return {
    index_code: index.code,
    index_name: index.name,
    index_short_name: index.shortName,
    display_currency: currency,
    visible: !is_hidden && (has_position || force_show),
    is_hidden,
    force_show,
    has_position,
    current_point: latestLevel(index, today).close,
    performance: performanceOf(index, today),
    total_market_value: value.cny,
    display_total_market_value: value.display,
    asset_count: members.length,
    has_quote_data: true,
  }
}

export function indexOverview(account: Account): IndexOverview {
  const holdings = account.book.holdings()
  const members = groupBy(holdings, (holding) => indexOfHolding(holding)?.code ?? '')
  const positionOf = (code: string) => account.get('index_views', code)?.place ?? Infinity
  const items = indexes
    .filter((index) => members.has(index.code) || viewOf(account, index).force_show)
    .map((index) => overviewItem(account, index, members.get(index.code) ?? []))
    .sort(
      (one, other) =>
        positionOf(one.index_code) - positionOf(other.index_code) ||
        (other.total_market_value ?? 0) - (one.total_market_value ?? 0),
    )
  const hasAssets = holdings.some(({ system_asset_id }) => system_asset_id)
  return {
    indexes: items,
    empty_reason: items.length ? null : hasAssets ? 'no_matched_index' : 'no_asset',
    supported_index_count: indexes.length,
  }
}

export function changeView(account: Account, index: Index, body: Body): StoredIndexView {
  const view = viewOf(account, index)
  const read = (name: 'is_hidden' | 'force_show') =>
    typeof body[name] === 'boolean' ? body[name] : view[name]
  const changed = { ...view, is_hidden: read('is_hidden'), force_show: read('force_show') }
  account.put('index_views', index.code, changed)
  return changed
}

/** Indexes that aren't in the list come last, the largest holding first. */
export function orderIndexes(account: Account, codes: unknown): void {
  const order = Array.isArray(codes) ? codes.map((code) => requireIndex(code).code) : []
  for (const index of indexes) {
    const position = order.indexOf(index.code)
    const { place: _before, ...view } = viewOf(account, index)
    if (position >= 0) account.put('index_views', index.code, { ...view, place: position })
    else if (_before !== undefined) account.put('index_views', index.code, view)
  }
}
