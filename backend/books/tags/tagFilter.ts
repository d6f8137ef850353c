import { round } from '../../../src/records/numbers'
import type { TagFilterAnswer } from '../../../src/records/tags'
import type { Account } from '../../accounts/account'
import { readRecords, readText, type Body } from '../../input/body'
import type { Holding } from '../../kept/assets'
import { findInstrument } from '../../market/instruments'
import { groupBy, mainCurrency, showIn } from '../display'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { wealthOf } from '../wealth'
import { valueIdsOf } from './tagTypes'

/** Holdings of all portfolios by name, code or tags, the largest first. */
export function findHoldings(account: Account, asked: Body): TagFilterAnswer {
  const matches = matcher(asked)
  const { book, today } = account
  const currency = mainCurrency(account)
  const names = portfolioNames(account)
  const { shareOf } = wealthOf(account, currency)
  const items = book
    .holdings()
    .filter(matches)
    .map((holding) => {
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
        display_amount: showIn(currency, value, holding, today),
        account_ratio: round(shareOf(value.cny) * 100, 2),
        type: holding.type,
        is_hk_connect: holding.is_hk_connect,
        market: instrument?.market ?? null,
        invest_type: instrument?.investType ?? null,
      }
    })
    .sort((one, other) => other.market_value - one.market_value)
  return { items, total: items.length, display_currency: currency }
}

/** Values of one type are alternatives; the relation joins the types. */
function matcher({ keyword, tags, relation }: Body): (holding: Holding) => boolean {
  const wanted = readText(keyword, '关键词').trim().toLowerCase()
  if (wanted) {
    return (holding) => {
      const instrument = findInstrument(holding.system_asset_id)
      const texts = [holding.name, holding.alias, instrument?.displayName, instrument?.code]
      return texts.some((text) => text?.toLowerCase().includes(wanted))
    }
  }
  const chosen = readRecords(tags ?? [], '标签') as { tag_type_id: string; tag_value_id: string }[]
  const types = [...groupBy(chosen, ({ tag_type_id }) => tag_type_id).values()]
  return (holding) => {
    const carried = valueIdsOf(holding)
    const fits = (values: typeof chosen) => values.some(({ tag_value_id }) => carried.includes(tag_value_id))
    return types.length > 0 && (relation === 'or' ? types.some(fits) : types.every(fits))
  }
}
