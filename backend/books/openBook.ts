import { dayInChina, oldestFirst } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { UserRepository } from '../accounts/userRepository'
import { chinaMinute } from '../market/calendar'
import {
  findInstrument,
  listOwnFund,
  type Instrument,
  type KnownPrice,
  type OwnFund,
} from '../market/instruments'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'
import type { Book } from './book'
import { openCashBook } from './cash/cashBook'
import { inOrder } from './entryEffects'
import { holdingDays, type HoldingDays } from './holdingDays'
import { profitDay } from './profitDay'
import { valueHolding, type DayPosition, type Valuation } from './valuation'

interface Pages {
  /** The store's revision when the data was read. */
  revision: number
  holdings: Map<string, Holding>
  /** By holding, in the order in which they were recorded. */
  entries: Map<string, Map<string, Entry>>
  holdingOfEntry: Map<string, string>
  funds: Map<string, OwnFund>
  /** The holdings of each of the user's own funds. */
  heldFunds: Map<string, Set<string>>

  /** The date for which the caches below are valid. They are filled on demand. */
  day: string
  sorted: Map<string, Entry[]>
  valuations: Map<string, Valuation>
  days: Map<string, HoldingDays>
  counted: Map<string, { on: string; day: DayPosition | undefined }>
}

/** In minutes since midnight; the first closing prices are published then. */
const closingPrices = 15 * 60 + 30

/** Former versions imported reinvested dividends without their value. */
function addMissingValue(entry: Entry): Entry {
  const { sub_type, original_amount, quantity, original_price, price } = entry
  if (sub_type !== 'reinvest' || original_amount) return entry
  const valueAt = (unitPrice: number | null | undefined) => round((quantity ?? 0) * (unitPrice ?? 0), 2)
  return { ...entry, original_amount: valueAt(original_price), amount: valueAt(price) }
}

function readPages(account: UserRepository): Pages {
  const holdings = new Map(account.list('assets').map((holding) => [holding.id, holding]))
  const entries: Pages['entries'] = new Map()
  const holdingOfEntry: Pages['holdingOfEntry'] = new Map()
  for (const entry of account.list('transactions').map(addMissingValue)) {
    holdingOfEntry.set(entry.id, entry.asset_id)
    const ofHolding = entries.get(entry.asset_id)
    if (ofHolding) ofHolding.set(entry.id, entry)
    else entries.set(entry.asset_id, new Map([[entry.id, entry]]))
  }
  const funds = new Map(account.list('own_funds').map((fund) => [fund.id, fund]))
  const fresh = {
    sorted: new Map(),
    valuations: new Map(),
    days: new Map(),
    counted: new Map(),
    day: account.today,
    revision: account.revision(),
  }
  const heldFunds = new Map([...funds.keys()].map((id) => [id, new Set<string>()]))
  for (const { id, system_asset_id } of holdings.values()) heldFunds.get(system_asset_id ?? '')?.add(id)
  const pages = { holdings, entries, holdingOfEntry, funds, heldFunds, ...fresh }
  for (const fund of funds.values()) priceFund(pages, fund)
  return pages
}

/**
 * Reads the data again after a failed write, but keeps the figures of the holdings that it didn't concern: their
 * documents are still the same objects. Prices of own funds depend on several holdings, so their figures aren't kept.
 */
function readPagesAgain(account: UserRepository, former: Pages): Pages {
  const pages = readPages(account)
  if (former.day !== pages.day) return pages
  const entriesIn = ({ entries }: Pages, id: string) => [...(entries.get(id)?.values() ?? [])]
  const isSame = (id: string) => {
    if (pages.holdings.get(id) !== former.holdings.get(id)) return false
    const before = entriesIn(former, id)
    const entries = entriesIn(pages, id)
    return entries.length === before.length && entries.every((entry, index) => entry === before[index])
  }
  const unchanged = new Set([...pages.holdings.keys()].filter(isSame))
  for (const ids of pages.heldFunds.values()) for (const id of ids) unchanged.delete(id)
  const keep = <Figures>(figures: Map<string, Figures>) =>
    new Map([...figures].filter(([id]) => unchanged.has(id)))
  return {
    ...pages,
    sorted: keep(former.sorted),
    valuations: keep(former.valuations),
    days: keep(former.days),
    counted: keep(former.counted),
  }
}

/**
 * The prices of a user's own fund: from imported files, and on other days from its trades. A price that the user
 * typed takes precedence on its day.
 */
function priceFund({ heldFunds, entries }: Pages, fund: OwnFund): Instrument {
  const prices = new Map<string, KnownPrice>()
  const typed = new Set<string>()
  for (const id of heldFunds.get(fund.id) ?? []) {
    for (const entry of entries.get(id)?.values() ?? []) {
      const isTrade = entry.type === 'buy' || entry.type === 'sell' || entry.sub_type === 'reinvest'
      const { date, original_price: price, create_time, has_typed_price } = entry
      if (!price || !(has_typed_price || (isTrade && !typed.has(date)))) continue
      if (has_typed_price) typed.add(date)
      prices.set(date, { date, price, known_on: create_time && dayInChina(create_time) })
    }
  }
  for (const published of fund.knownPrices)
    if (!typed.has(published.date)) prices.set(published.date, published)
  const knownPrices = [...prices.values()]
  knownPrices.sort(oldestFirst(({ date }) => date))
  return listOwnFund({ ...fund, knownPrices })
}

function getOrCreate<Value>(cache: Map<string, Value>, id: string, workOut: () => Value): Value {
  let value = cache.get(id)
  if (value === undefined) {
    value = workOut()
    cache.set(id, value)
  }
  return value
}

export function openBook(account: UserRepository): Book {
  let pages: Pages | undefined
  let version = 0
  /** The cached `profitDay`, with the data on which it depends. */
  let profits: { version: number; today: string; isClosed: boolean; day: string } | undefined

  function read(): Pages {
    if (pages?.revision !== account.revision()) {
      pages = pages ? readPagesAgain(account, pages) : readPages(account)
      version++
    }
    if (pages.day !== account.today) {
      pages.day = account.today
      pages.valuations.clear()
      pages.days.clear()
      pages.counted.clear()
    }
    return pages
  }

  function clearHolding(holdingId: string) {
    const { sorted, holdings, funds } = read()
    sorted.delete(holdingId)
    clearFigures(holdingId)
    const fund = funds.get(holdings.get(holdingId)?.system_asset_id ?? '')
    if (fund) updatePrices(fund)
    version++
  }

  function clearFigures(holdingId: string) {
    const { valuations, days, counted } = read()
    for (const figures of [valuations, days, counted]) figures.delete(holdingId)
  }

  function updatePrices(fund: OwnFund): Instrument {
    for (const id of read().heldFunds.get(fund.id) ?? []) clearFigures(id)
    return priceFund(read(), fund)
  }

  const book: Book = {
    cash: openCashBook(account),
    get version() {
      read()
      return version
    },
    holdings: () => [...read().holdings.values()],
    holding: (id) => read().holdings.get(id),
    nameOf(holding) {
      const prefersCommon = account.setting('us_asset_display_name_enabled') !== false
      const common = prefersCommon && findInstrument(holding?.system_asset_id)?.displayName
      return holding?.alias || common || holding?.name || ''
    },
    entries(holdingId) {
      const { entries, sorted } = read()
      return getOrCreate(sorted, holdingId, () => [...(entries.get(holdingId)?.values() ?? [])].sort(inOrder))
    },
    entry(id) {
      const { entries, holdingOfEntry } = read()
      return entries.get(holdingOfEntry.get(id) ?? '')?.get(id)
    },
    valuation(holding) {
      const { valuations, day } = read()
      return getOrCreate(valuations, holding.id, () => valueHolding(holding, book.entries(holding.id), day))
    },
    get profitDay() {
      const { day } = read()
      const isClosed = chinaMinute(account.clock.now()) >= closingPrices
      if (profits?.version !== version || profits.today !== day || profits.isClosed !== isClosed) {
        profits = { version, today: day, isClosed, day: profitDay(book, day, isClosed) }
      }
      return profits.day
    },
    countedDay(holding) {
      const on = book.profitDay
      const { counted } = read()
      let cached = counted.get(holding.id)
      if (cached?.on !== on) {
        cached = { on, day: book.valuation(holding).dayUpTo?.(on) }
        counted.set(holding.id, cached)
      }
      return cached.day
    },
    days(holding) {
      const { days, day } = read()
      return getOrCreate(days, holding.id, () => {
        const entries = book.entries(holding.id).filter(({ date }) => date <= day)
        return holdingDays(holding, entries, day)
      })
    },
    instrument(id) {
      const instrument = findInstrument(id)
      return instrument && (!instrument.knownPrices || read().funds.has(id)) ? instrument : undefined
    },
    ownFunds: () => [...read().funds.keys()].map((id) => findInstrument(id)!),
    saveFund(newFund) {
      const oldPrices = read().funds.get(newFund.id)?.knownPrices ?? []
      const newPrices = newFund.knownPrices.filter(
        ({ date, price }) => !oldPrices.some((one) => one.date === date && one.price === price),
      )
      const unchanged = oldPrices.filter(({ date }) => !newPrices.some((one) => one.date === date))
      const knownPrices = [...unchanged, ...newPrices.map((one) => ({ ...one, known_on: account.today }))]
      const fund = { ...newFund, knownPrices }
      account.put('own_funds', fund.id, fund)
      const { funds, heldFunds } = read()
      funds.set(fund.id, fund)
      if (!heldFunds.has(fund.id)) heldFunds.set(fund.id, new Set())
      version++
      return updatePrices(fund)
    },
    saveHolding(holding) {
      account.put('assets', holding.id, holding)
      const { holdings, heldFunds } = read()
      holdings.set(holding.id, holding)
      heldFunds.get(holding.system_asset_id ?? '')?.add(holding.id)
      clearHolding(holding.id)
    },
    removeHolding(id) {
      const { holdings, entries, holdingOfEntry, heldFunds } = read()
      for (const entryId of entries.get(id)?.keys() ?? []) {
        account.remove('transactions', entryId)
        holdingOfEntry.delete(entryId)
      }
      account.remove('assets', id)
      entries.delete(id)
      clearHolding(id)
      heldFunds.get(holdings.get(id)?.system_asset_id ?? '')?.delete(id)
      holdings.delete(id)
    },
    saveEntry: (entry) => book.saveEntries([entry]),
    saveEntries(changed) {
      const { entries, holdingOfEntry } = read()
      for (const entry of changed) {
        account.put('transactions', entry.id, entry)
        const ofHolding = entries.get(entry.asset_id) ?? new Map<string, Entry>()
        entries.set(entry.asset_id, ofHolding.set(entry.id, entry))
        holdingOfEntry.set(entry.id, entry.asset_id)
      }
      for (const id of new Set(changed.map((entry) => entry.asset_id))) clearHolding(id)
    },
    removeEntry(id) {
      const { entries, holdingOfEntry } = read()
      const holdingId = holdingOfEntry.get(id)
      if (!holdingId) return
      account.remove('transactions', id)
      entries.get(holdingId)?.delete(id)
      holdingOfEntry.delete(id)
      clearHolding(holdingId)
    },
  }
  return book
}
