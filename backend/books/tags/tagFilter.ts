import type { TagFilterResponse, TagFilterItem, TagPick } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { readRecords, readText, type Body } from '../../input/body'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { allOwned } from '../allocation/ownedAssets'
import { portfoliosIn, readScope } from '../charts/scope'
import { mainCurrency, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { wealthOf } from '../wealth'
import { listTagTypes, systemValueId, valueIdsOf } from './tagTypes'

/**
 * Searches holdings by name, code or tags, the largest first. With a scope, returns everything that a chart with this
 * scope includes.
 */
export function findHoldings(account: Account, params: Body): TagFilterResponse {
  const { book, today } = account
  const currency = mainCurrency(account)
  const names = portfolioNames(account)
  const { shareOf } = wealthOf(account, currency)
  const ratioOf = (cny: number) => shareOf(cny) * 100

  const word = readText(params.keyword, '关键词').trim().toLowerCase()
  const carries = tagMatcher(account, params)
  const scope = params.scope ? readScope(readRecords([params.scope], '组合范围')[0]!) : undefined
  const portfolios = scope && new Set(portfoliosIn(account, scope).map(({ id }) => id))
  const isCounted = (holding: Holding) =>
    !portfolios || (portfolios.has(holding.portfolio_id) && book.valuation(holding).value.cny > 0)

  const holdings = book
    .holdings()
    .filter(
      (holding) => (word ? isCalled(holding, word) : carries(valueIdsOf(holding))) && isCounted(holding),
    )
    .map((holding): TagFilterItem => {
      const instrument = findInstrument(holding.system_asset_id)
      const { value } = book.valuation(holding)
      return {
        asset_id: holding.id,
        portfolio_id: holding.portfolio_id,
        asset_name: holding.name,
        alias: holding.alias,
        display_name: instrument?.displayName ?? null,
        asset_code: instrument?.code ?? '',
        is_custom_asset: !instrument,
        portfolio_name: names.get(holding.portfolio_id) ?? '',
        market_value: value.cny,
        display_amount: toDisplayCurrency(currency, value, holding, today),
        account_ratio: ratioOf(value.cny),
        type: holding.type,
        is_hk_connect: holding.is_hk_connect,
        market: instrument?.market ?? null,
        invest_type: instrument?.investType ?? null,
      }
    })
  // Cash and other assets belong to no portfolio. They are only included if the scope is everything.
  const others = scope?.mode === 'all' ? allOwned(account, currency).filter(({ holding }) => !holding) : []
  const items = others
    .filter(({ category, risk }) =>
      carries([systemValueId('asset_category', category), systemValueId('risk_level', risk)]),
    )
    .map(({ name, value }): TagFilterItem => ({
      asset_name: name,
      alias: '',
      display_name: null,
      asset_code: '',
      is_custom_asset: false,
      portfolio_name: '',
      market_value: value.cny,
      display_amount: value.display,
      account_ratio: ratioOf(value.cny),
      type: null,
      is_hk_connect: false,
      market: null,
      invest_type: null,
    }))
    .concat(holdings)
    .sort((one, other) => other.market_value - one.market_value)
  return { items, total: items.length, display_currency: currency }
}

function isCalled(holding: Holding, word: string): boolean {
  const instrument = findInstrument(holding.system_asset_id)
  const texts = [holding.name, holding.alias, instrument?.displayName, instrument?.code]
  return texts.some((text) => text?.toLowerCase().includes(word))
}

/** Several tags of one type are alternatives. `relation` determines whether a holding must match all types or any. */
function tagMatcher(account: Account, { tags, relation }: Body): (carried: string[]) => boolean {
  const chosen = readRecords(tags ?? [], '标签') as unknown as TagPick[]
  const tagTypes = listTagTypes(account)
  const types = [...groupBy(chosen, ({ tag_type_id }) => tag_type_id)].map(([typeId, picks]) => {
    const values = tagTypes.find(({ id }) => id === typeId)?.values ?? []
    return (carried: string[]) =>
      picks.some(({ tag_value_id }) =>
        tag_value_id ? carried.includes(tag_value_id) : !values.some(({ id }) => carried.includes(id)),
      )
  })
  return (carried) => types.length > 0 && types[relation === 'or' ? 'some' : 'every']((fits) => fits(carried))
}
