import {
  getInstrumentDates,
  getInstrumentPrice,
  getMarketPrices,
  getSimpleAssets,
  searchInstruments,
  type MarketPriceEntry,
  type SystemAsset,
} from '../../src/api/catalogue'
import { isDate } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { Account } from '../accounts/account'
import { portfolioNames } from '../books/portfolios/portfolioRecord'
import { serve } from '../http/serve'
import { readRecords } from '../input/body'
import { exchangeRate } from '../market/currencies'
import { findInstrument, instruments, type Instrument } from '../market/instruments'
import { newestPrice, publishedPrice, recentPriceDates } from '../market/prices'

const marketNames = { a: 'A股', hk: '港股', us: '美股' }

/** The catalogue of listed assets with their prices, and a short list of the user's holdings. */
export const catalogue = [
  serve(searchInstruments, ({ account, keyword = '', limit }) => {
    const maxCount = Math.min(100, Math.max(1, Number(limit) || 100))
    return search(account, keyword).slice(0, maxCount).map(systemAsset)
  }),

  serve(getSimpleAssets, ({ account }) => {
    const { book } = account
    const names = portfolioNames(account)
    return book.holdings().map((holding) => {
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
        portfolio_name: names.get(holding.portfolio_id),
        system_asset_id: holding.system_asset_id,
        is_custom: !instrument,
        is_exchange_traded: instrument?.exchangeTraded ?? false,
        is_hk_connect: holding.is_hk_connect,
        original_currency: holding.original_currency,
        quantity,
        amount: value.cny,
        dividend_mode: holding.dividend_mode,
        linked_asset_id: holding.linked_asset_id,
      }
    })
  }),

  serve(getMarketPrices, ({ account, body }) => {
    const { today } = account
    const infos = readRecords(body.asset_infos, '资产列表')
    const data: Record<string, MarketPriceEntry> = {}
    for (const { code, type, market, is_exchange_traded } of infos.slice(0, 500)) {
      const instrument = findByCode(account, code, market, is_exchange_traded)
      if (!instrument) continue
      const { price, date } = newestPrice(instrument, today)
      const rate = exchangeRate(instrument.currency, today)
      data[`${market}:${type || 'unknown'}:${code}:${is_exchange_traded ? 1 : 0}`] = {
        price: round(price * rate, 4),
        original_price: price,
        date,
        original_currency: instrument.currency,
        exchange_rate: rate,
      }
    }
    return { success: true, data }
  }),

  serve(getInstrumentDates, ({ account, code, market, is_exchange_traded, count }) => {
    const instrument = findByCode(account, code, market, is_exchange_traded === 'true')
    if (!instrument) return { dates: [], default_date: '' }
    const dates = recentPriceDates(instrument, account.today, Number(count))
    return { dates, default_date: dates[0] }
  }),

  serve(getInstrumentPrice, ({ account, code, market, is_exchange_traded, price_date }) => {
    const instrument = findByCode(account, code, market, is_exchange_traded === 'true')
    const price =
      instrument && isDate(price_date) ? publishedPrice(instrument, price_date, account.today) : undefined
    return { has_price: price !== undefined, original_price: price ?? null }
  }),
]

const instrumentsFor = ({ book }: Account) => [...instruments, ...book.ownFunds()]

function findByCode(
  account: Account,
  code: unknown,
  market: unknown,
  traded: unknown,
): Instrument | undefined {
  const same = instrumentsFor(account).filter((one) => one.code === code && one.market === market)
  return same.find((instrument) => instrument.exchangeTraded === Boolean(traded)) ?? same[0]
}

/** Searches by code, name or the initials of the name. Matches at the start come first. */
function search(account: Account, keyword: string): Instrument[] {
  const listed = instrumentsFor(account)
  const searchText = keyword.trim().toLowerCase()
  if (!searchText) return listed
  const texts = ({ code, name, displayName = '', initials }: Instrument) =>
    [code, name, displayName, initials].map((text) => text.toLowerCase())
  const matching = listed.filter((instrument) => texts(instrument).some((text) => text.includes(searchText)))
  const begins = (instrument: Instrument) => texts(instrument).some((text) => text.startsWith(searchText))
  return [...matching.filter(begins), ...matching.filter((instrument) => !begins(instrument))]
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
