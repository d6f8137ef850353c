import type {
  AssetBreakdown,
  BreakdownItem,
  ContributionDetail,
  ContributionRow,
  ContributionView,
  IndustryStandard,
} from '../../../src/api/allocation'
import { daysBetween } from '../../../src/api/days'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { findCompany, type Company } from '../../market/companies'
import { mainCurrency } from '../display'
import { groupBy } from '../groupBy'
import { type Total, totalOf } from '../totals'
import { wealthOf } from '../wealth'
import { holdingMethods } from './allocation'
import { ratioOf, shareLabel, slicesBy, type Distribution } from './distributions'
import {
  allExposures,
  companyNames,
  equityTotal,
  lookThrough,
  sharesOf,
  type Equity,
  type Exposure,
} from './lookThrough'
import { allOwned, largestFirst, partOf, type Owned } from './ownedAssets'

/** The functions below list the user's holdings behind each figure of the allocation. */

const titles: Record<Distribution, string> = {
  category: '资产大类分布',
  market: '投资市场分布',
  risk: '风险等级分布',
}
const distributionOf = (type: string): Distribution =>
  type === 'overview-market' ? 'market' : type === 'overview-risk' ? 'risk' : 'category'

const nameFields = ({ key, holding, instrument, name, portfolio }: Owned) => ({
  key,
  asset_id: holding?.id,
  name,
  code: instrument?.code ?? '',
  portfolio_name: portfolio,
})

const itemOf = (owned: Owned, value: Total, whole: Total, source_type?: string): BreakdownItem => ({
  ...nameFields(owned),
  source_type,
  ratio: partOf(value, whole),
  value: value.cny,
  display_value: value.display,
})

export function assetBreakdown(account: Account, type: string, key: string): AssetBreakdown {
  const currency = mainCurrency(account)
  const owned = allOwned(account, currency)
  if (type === 'equity-penetration') return equityBreakdown(account, owned, key, currency)
  const by = distributionOf(type)
  const slices = slicesBy(owned, by)
  const total = totalOf(slices)
  return {
    display_currency: currency,
    title: titles[by],
    total_amount: total.cny,
    display_total_amount: total.display,
    ratio_label: shareLabel('总资产', ratioOf(wealthOf(account, currency), total.cny)),
    groups: slices.map(({ parts, value, ...slice }) => {
      const tags = [...new Set(parts.flatMap((one) => one[by] || []))]
      return {
        ...slice,
        included_tags: String(tags) === slice.name ? [] : tags,
        value: value.cny,
        display_value: value.display,
        ratio: partOf(value, total),
        items: parts.map((one) => itemOf(one, one.value, value)),
      }
    }),
  }
}

/** Splits the holdings of one `HoldingMethod` into the part whose companies are known, and the rest. */
function equityBreakdown(account: Account, owned: Owned[], key: string, currency: string): AssetBreakdown {
  const all = lookThrough(account, owned)
  const equities = all.filter(({ method }) => method === key)
  const total = equityTotal(equities)
  const valued = equities.map((equity) => ({ equity, value: totalOf(equity.exposures) }))
  const unknown = valued.map(({ equity, value }) => ({
    equity,
    value: totalOf([equity.owned, { value: { cny: -value.cny, display: -value.display } }]),
  }))
  const groups = [
    { key: 'known', name: '已穿透', parts: valued },
    { key: 'unknown', name: '未穿透', parts: unknown },
  ]
  return {
    display_currency: currency,
    title: holdingMethods.find((way) => way.key === key)?.name ?? '权益资产',
    total_amount: total.cny,
    display_total_amount: total.display,
    ratio_label: shareLabel('权益资产', partOf(total, equityTotal(all))),
    groups: groups.flatMap(({ parts, ...group }) => {
      const largest = parts.filter(({ value }) => value.cny > 0).sort(largestFirst)
      const value = totalOf(largest)
      if (!largest.length) return []
      return {
        ...group,
        value: value.cny,
        display_value: value.display,
        ratio: partOf(value, total),
        items: largest.map(({ equity, value: part }) => itemOf(equity.owned, part, value, methodOf(equity))),
      }
    }),
  }
}

const methodOf = ({ method }: Equity) => holdingMethods.find(({ key }) => key === method)!.source

export interface ContributionQuery {
  type: string
  key: string
  view: ContributionView
  standard: IndustryStandard
}

/** Returns the user's holdings in a slice of a chart or, depending on `view`, the assets or companies behind them. */
export function contributionDetail(account: Account, params: ContributionQuery): ContributionDetail {
  const currency = mainCurrency(account)
  const owned = allOwned(account, currency)
  const { type, key, view } = params
  if (!type.startsWith('overview-')) return shareContribution(account, owned, params, currency)
  const slice = slicesBy(owned, distributionOf(type)).find((one) => one.key === key)
  const parts = slice?.parts ?? []
  const total = totalOf(parts)
  const rows =
    view === 'source'
      ? parts.map((one) => plainRow(one, total))
      : heldRows(parts, total, companyNames(account))
  return {
    display_currency: currency,
    title: slice?.name ?? key,
    total_amount: total.cny,
    display_total_amount: total.display,
    ratio_label: shareLabel('总资产', ratioOf(wealthOf(account, currency), total.cny)),
    ...(view === 'source' ? { items: rows } : { underlying_items: rows }),
  }
}

const plainRow = (owned: Owned, total: Total): ContributionRow => ({
  ...nameFields(owned),
  ratio: partOf(owned.value, total),
  value: owned.value.cny,
  display_value: owned.value.display,
  asset_amount: owned.value.cny,
  display_asset_amount: owned.value.display,
})

/** Combines the holdings of the same asset in all portfolios. */
const heldRows = (parts: Owned[], total: Total, nameOf: ReturnType<typeof companyNames>): ContributionRow[] =>
  [...groupBy(parts, ({ key, instrument }) => instrument?.id ?? key)]
    .map(([key, group]) => ({ key, first: group[0]!, value: totalOf(group) }))
    .sort(largestFirst)
    .map(({ key, first, value }) => ({
      key,
      name: first.instrument ? nameOf(first.instrument) : first.name,
      code: first.instrument?.code ?? '',
      value: value.cny,
      display_value: value.display,
      ratio: partOf(value, total),
    }))

function shareContribution(
  account: Account,
  owned: Owned[],
  { type, key, view, standard }: ContributionQuery,
  currency: string,
): ContributionDetail {
  const isShare = type === 'concentration-stock' || type === 'underlying-asset'
  const company = isShare ? findCompany(key) : undefined
  const isMatching = (one: Company) => (isShare ? one === company : one[standard] === key)
  const exposures = allExposures(lookThrough(account, owned))
  const matching = exposures.filter((one) => isMatching(one.company))
  const total = totalOf(matching)
  const nameOf = companyNames(account)
  return {
    display_currency: currency,
    title: company ? nameOf(company) : key,
    title_code: company?.code,
    title_market: company?.market,
    total_amount: total.cny,
    display_total_amount: total.display,
    ratio_label: shareLabel('穿透额', partOf(total, totalOf(exposures))),
    ...(view === 'source'
      ? { items: sourceRows(matching, total, account.today) }
      : {
          underlying_items: sharesOf(matching).map((share) => ({
            key: share.company.code,
            name: nameOf(share.company),
            code: share.company.code,
            value: share.value.cny,
            display_value: share.value.display,
            ratio: partOf(share.value, total),
          })),
        }),
  }
}

/** In days. Older weights are reported as outdated. */
const staleAfter = 120

const sourceRows = (exposures: Exposure[], total: Total, today: string): ContributionRow[] =>
  [...groupBy(exposures, ({ equity }) => equity.owned.key).values()]
    .map((group) => ({ equity: group[0]!.equity, value: totalOf(group), group }))
    .sort(largestFirst)
    .map(({ equity, value, group }) => {
      const { index, contents, owned } = equity
      const days = contents ? daysBetween(contents.date, today) : 0
      return {
        ...plainRow(owned, total),
        ratio: partOf(value, total),
        value: value.cny,
        display_value: value.display,
        source_type: methodOf(equity),
        ...(index && { index_code: index.code, index_name: index.name }),
        weight_pct: sum(group.map(({ weight }) => weight)),
        ...(contents && { weight_kind: index ? 'index' : 'fund', weight_date: contents.date }),
        ...(days > staleAfter && { is_stale: true, stale_days: days }),
      }
    })
