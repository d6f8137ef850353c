import { Hono } from 'hono'
import type { MarketPriceEntry, SimpleAsset, SystemAsset } from '../../src/records/catalogue'
import { readRecords } from '../body'
import { bookOf } from '../books/book'
import { recordSources } from '../books/assetRecord'
import { readBody, userId, type Context } from '../context'
import { isDate } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument, instruments, type Instrument } from '../market/instruments'
import { latestQuote, publishedPrice, recentPriceDates, round } from '../market/prices'

const marketNames = { a: 'A股', hk: '港股', us: '美股' }

/** The catalogue of listed instruments with their prices, and the user's holdings in short. */
export function catalogue(context: Context): Hono {
  const { clock } = context
  const routes = new Hono()

  routes.get('/assets/system/list', (call) => {
    userId(call)
    const limit = Math.min(100, Math.max(1, Number(call.req.query('limit')) || 100))
    return call.json(
      search(call.req.query('keyword') ?? '')
        .slice(0, limit)
        .map(systemAsset),
    )
  })

  routes.get('/assets/simple', (call) => {
    const owner = userId(call)
    const book = bookOf(context, owner)
    const { portfolios } = recordSources(context, owner)
    const rows = book.holdings().map((holding): SimpleAsset => {
      const instrument = findInstrument(holding.system_asset_id)
      const { quantity, value } = book.valuation(holding)
      return {
        id: holding.id,
        name: holding.name,
        alias: holding.alias,
        display_name: instrument?.displayName ?? null,
        code: instrument?.code ?? '',
        type: holding.type,
        market: instrument?.market ?? null,
        portfolio_id: holding.portfolio_id,
        portfolio_name: portfolios.get(holding.portfolio_id)?.name,
        system_asset_id: holding.system_asset_id,
        is_custom: !instrument,
        is_exchange_traded: instrument?.exchangeTraded ?? false,
        is_hk_connect: holding.is_hk_connect,
        original_currency: holding.original_currency,
        quantity,
        amount: value.cny,
      }
    })
    return call.json(rows)
  })

  routes.post('/assets/market-prices', async (call) => {
    userId(call)
    const infos = readRecords((await readBody(call)).asset_infos, '资产列表')
    const today = clock.today()
    const data: Record<string, MarketPriceEntry> = {}
    for (const { code, type, market, is_exchange_traded } of infos.slice(0, 500)) {
      const instrument = findByCode(code, market, is_exchange_traded)
      if (!instrument) continue
      const { price, date } = latestQuote(instrument, today)
      const rate = exchangeRate(instrument.currency, today)
      data[`${market}:${type || 'unknown'}:${code}:${is_exchange_traded ? 1 : 0}`] = {
        price: round(price * rate, 4),
        original_price: price,
        date,
        original_currency: instrument.currency,
        exchange_rate: rate,
      }
    }
    return call.json({ success: true, data })
  })

  routes.get('/assets/system-asset/recent-net-value-dates', (call) => {
    userId(call)
    const { code, market, is_exchange_traded, count } = call.req.query()
    const instrument = findByCode(code, market, is_exchange_traded === 'true')
    if (!instrument) return call.json({ dates: [], default_date: '' })
    const dates = recentPriceDates(instrument, clock.today(), Math.min(60, Math.max(1, Number(count) || 5)))
    return call.json({ dates, default_date: dates[0] })
  })

  routes.get('/assets/system-asset/snapshot-price', (call) => {
    userId(call)
    const { code, market, is_exchange_traded, price_date } = call.req.query()
    const instrument = findByCode(code, market, is_exchange_traded === 'true')
    const price =
      instrument && isDate(price_date) ? publishedPrice(instrument, price_date, clock.today()) : undefined
    return call.json({ has_price: price !== undefined, original_price: price ?? null })
  })

  return routes
}

function findByCode(code: unknown, market: unknown, traded: unknown): Instrument | undefined {
  const same = instruments.filter((instrument) => instrument.code === code && instrument.market === market)
  return same.find((instrument) => instrument.exchangeTraded === Boolean(traded)) ?? same[0]
}

/** By code, name or the first letters of the name; what begins with the keyword comes first. */
function search(keyword: string): Instrument[] {
  const wanted = keyword.trim().toLowerCase()
  if (!wanted) return instruments
  const texts = ({ code, name, displayName = '', initials }: Instrument) =>
    [code, name, displayName, initials].map((text) => text.toLowerCase())
  const found = instruments.filter((instrument) => texts(instrument).some((text) => text.includes(wanted)))
  const begins = (instrument: Instrument) => texts(instrument).some((text) => text.startsWith(wanted))
  return [...found.filter(begins), ...found.filter((instrument) => !begins(instrument))]
}

const systemAsset = (instrument: Instrument): SystemAsset => ({
  id: instrument.id,
  name: instrument.name,
  display_name: instrument.displayName ?? null,
  code: instrument.code,
  display_code: instrument.code,
  type: instrument.type,
  market: marketNames[instrument.market],
  currency: instrument.currency,
  fund_form: instrument.exchangeTraded ? null : 'otc',
  exchange: instrument.exchange || null,
  is_exchange_traded: instrument.exchangeTraded,
  is_dual_form: instrument.dualForm,
  is_hk_connect_target: instrument.hkConnect,
  invest_type: instrument.investType,
})
