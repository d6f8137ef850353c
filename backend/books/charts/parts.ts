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

/** What a chart counts, with the tags by which it is grouped. */
export interface ChartPart {
  /** Its parts in the trend: the id of a holding, currencies of cash, or the key of another possession. */
  keys: string[]
  valueIds: string[]
  value: Total
  position?: Total
  cumulative?: Total
}

/** Who groups by the tags of portfolios sees whole portfolios. */
export type CountedBy = 'asset' | 'portfolio'

/** Cash and other possessions belong to no portfolio: they count where everything does, as in total assets. */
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
    const both = (money: Money) => ({
      cny: money.cny,
      display: toDisplayCurrency(currency, money, holding, today),
    })
    return [
      {
        keys: [holding.id],
        valueIds: by === 'asset' ? valueIdsOf(holding) : portfolio.tags.map(({ tagValueId }) => tagValueId),
        value: both(value),
        position: position && both(position),
        cumulative: cumulative && both(cumulative),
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
  const others = otherAssetsOf(account).map((possession) => ({
    keys: [possession.key],
    value: worthToday(possession, currency, today),
    valueIds: [inClass(otherAssetClass)],
  }))
  return [...holdings, ...cash, ...others]
}

export const unclassified = '未分类'

/** The name of a part's group. */
export const groupIn = ({ values }: TagType, { valueIds }: ChartPart): string =>
  values.find(({ id }) => valueIds.includes(id))?.value ?? unclassified
