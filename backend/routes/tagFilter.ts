import { Hono } from 'hono'
import type { TagType } from '../../src/records/tags'
import { readRecords, readText, type Body } from '../body'
import { bookOf } from '../books/book'
import { groupBy, mainCurrency, showIn, sum } from '../books/display'
import type { Holding } from '../books/holding'
import { listPortfolios } from '../books/portfolioRecord'
import { readBody, userId, type Context } from '../context'
import { findInstrument } from '../market/instruments'
import { round } from '../market/prices'

/** Finding holdings in all portfolios by name, code or tags. */
export function tagFilter(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()

  routes.get('/assets/tag-filter/options', (call) => {
    const types = store
      .list<TagType>('tag_types', userId(call))
      .map(({ id, name, color, is_system, values }) => ({
        id,
        name,
        color,
        is_system,
        tags: values.map((value) => ({ id: value.id, name: value.value })),
      }))
    return call.json({ tag_types: types })
  })

  routes.post('/assets/tag-filter/search', async (call) => {
    const owner = userId(call)
    const matches = matcher(await readBody(call))
    const book = bookOf(context, owner)
    const currency = mainCurrency(context, owner)
    const names = new Map(listPortfolios(context, owner).map(({ id, name }) => [id, name]))
    const total = sum(book.holdings().map((holding) => book.valuation(holding).value.cny))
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
          display_amount: showIn(currency, value, holding, clock.today()),
          account_ratio: total > 0 ? round((value.cny / total) * 100, 2) : 0,
          type: holding.type,
          is_hk_connect: holding.is_hk_connect,
          market: instrument?.market ?? null,
          invest_type: instrument?.investType ?? null,
        }
      })
      .sort((one, other) => other.market_value - one.market_value)
    return call.json({ items, total: items.length, display_currency: currency })
  })

  return routes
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
  const carries = (holding: Holding, values: typeof chosen) =>
    values.some(({ tag_value_id }) => holding.tags.some(({ tagValueId }) => tagValueId === tag_value_id))
  return (holding) =>
    types.length > 0 &&
    (relation === 'or'
      ? types.some((values) => carries(holding, values))
      : types.every((values) => carries(holding, values)))
}
