import type { AssetScope } from '../../../src/api/scope'
import type { TagType } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { cashParts } from '../cash/cash'
import { toDisplayCurrency } from '../display'
import { otherAssetClass, worthToday } from '../otherAsset'
import { otherAssetsOf } from '../otherAssets'
import type { Money } from '../position'
import { systemValueId, valueIdsOf } from '../tags/tagTypes'
import { sumOf, type Total } from '../totals'
import { portfoliosIn } from './scope'

/** A holding, cash or another asset in a chart, with its tags for grouping. */
export interface ChartPart {
  /** The `TrendPart.key` values: a holding's id, the currencies of cash, or another asset's key. */
  keys: string[]
  valueIds: string[]
  value: Total
  position?: Total
  cumulative?: Total
}

/** Whether holdings or whole portfolios are counted. The latter are grouped by their own tags. */
export type CountedBy = 'asset' | 'portfolio'

/** Cash and other assets belong to no portfolio. They are only included if the scope is everything. */
export function chartParts(
  account: Account,
  { scope, by, currency }: { scope: AssetScope; by: CountedBy; currency: string },
): ChartPart[] {
  const { book, today } = account
  const portfolios = new Map(portfoliosIn(account, scope).map((portfolio) => [portfolio.id, portfolio]))
  const holdings = book.holdings().flatMap((holding): ChartPart[] => {
    const portfolio = portfolios.get(holding.portfolio_id)
    if (!portfolio) return []
    const { value, position, cumulative } = book.valuation(holding)
    const bothCurrencies = (money: Money) => ({
      cny: money.cny,
      display: toDisplayCurrency(currency, money, holding, today),
    })
    return [
      {
        keys: [holding.id],
        valueIds: by === 'asset' ? valueIdsOf(holding) : portfolio.tags.map(({ tagValueId }) => tagValueId),
        value: bothCurrencies(value),
        position: position && bothCurrencies(position),
        cumulative: cumulative && bothCurrencies(cumulative),
      },
    ]
  })
  if (by === 'portfolio' || scope.mode !== 'all') return holdings
  const inClass = (name: string) => systemValueId('asset_category', name)
  const cash = cashParts(account).map((accounts) => ({
    keys: accounts.map((one) => one.currency),
    value: sumOf(accounts),
    valueIds: [inClass('现金类'), systemValueId('risk_level', '低风险')],
  }))
  const others = otherAssetsOf(account).map((asset) => ({
    keys: [asset.key],
    value: worthToday(asset, currency, today),
    valueIds: [inClass(otherAssetClass)],
  }))
  return [...holdings, ...cash, ...others]
}

export const unclassified = '未分类'

/** The group of a part: its tag of this type. */
export const groupIn = ({ values }: TagType, { valueIds }: ChartPart): string =>
  values.find(({ id }) => valueIds.includes(id))?.value ?? unclassified
