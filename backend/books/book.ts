import type { Account } from '../account'
import { findInstrument } from '../market/instruments'
import { openCashBook, type CashBook } from './cash/cashBook'
import type { Holding } from './holding'
import { holdingDays, type HoldingDays } from './holdingDays'
import type { Entry } from './ledger'
import { valueHolding, type Valuation } from './valuation'

/** The holdings of one user with their entries, kept in memory beside the store. */
export interface Book {
  readonly cash: CashBook
  /** Grows with every change. */
  readonly version: number
  holdings(): Holding[]
  holding(id: string): Holding | undefined
  /** As the user knows it; empty where there is none. */
  nameOf(holding: Holding | undefined): string
  /** Oldest first; entries of one day in the order in which they were recorded. */
  entries(holdingId: string): Entry[]
  entry(id: string): Entry | undefined
  valuation(holding: Holding): Valuation
  /** What a listed holding showed on each day with a price. */
  days(holding: Holding): HoldingDays
  saveHolding(holding: Holding): void
  /** With all its entries. */
  removeHolding(id: string): void
  saveEntry(entry: Entry): void
  removeEntry(id: string): void
}

interface Pages {
  holdings: Map<string, Holding>
  /** By holding, in the order of recording. */
  entries: Map<string, Map<string, Entry>>
  holdingOfEntry: Map<string, string>
  sorted: Map<string, Entry[]>
  valuations: Map<string, Valuation>
  days: Map<string, HoldingDays>
  day: string
  /** Of the store when they were read. */
  revision: number
}

type Shelf = Omit<Account, 'book'>

function readPages(account: Shelf): Pages {
  const holdings = new Map(account.list('assets').map((holding) => [holding.id, holding]))
  const entries: Pages['entries'] = new Map()
  const holdingOfEntry: Pages['holdingOfEntry'] = new Map()
  for (const entry of account.list('transactions')) {
    holdingOfEntry.set(entry.id, entry.asset_id)
    const own = entries.get(entry.asset_id)
    if (own) own.set(entry.id, entry)
    else entries.set(entry.asset_id, new Map([[entry.id, entry]]))
  }
  const fresh = {
    sorted: new Map(),
    valuations: new Map(),
    days: new Map(),
    day: account.today,
    revision: account.revision(),
  }
  return { holdings, entries, holdingOfEntry, ...fresh }
}

export function openBook(account: Shelf): Book {
  let pages: Pages | undefined
  let version = 0

  function read(): Pages {
    if (pages?.revision !== account.revision()) {
      pages = readPages(account)
      version++
    }
    if (pages.day !== account.today) {
      pages.day = account.today
      pages.valuations.clear()
      pages.days.clear()
    }
    return pages
  }

  function forget(holdingId: string) {
    const { sorted, valuations, days } = read()
    sorted.delete(holdingId)
    valuations.delete(holdingId)
    days.delete(holdingId)
    version++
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
      let found = sorted.get(holdingId)
      if (!found) {
        found = [...(entries.get(holdingId)?.values() ?? [])]
        found.sort((one, other) => (one.date < other.date ? -1 : one.date > other.date ? 1 : 0))
        sorted.set(holdingId, found)
      }
      return found
    },
    entry(id) {
      const { entries, holdingOfEntry } = read()
      return entries.get(holdingOfEntry.get(id) ?? '')?.get(id)
    },
    valuation(holding) {
      const { valuations, day } = read()
      let found = valuations.get(holding.id)
      if (!found) {
        found = valueHolding(holding, book.entries(holding.id), day)
        valuations.set(holding.id, found)
      }
      return found
    },
    days(holding) {
      const { days, day } = read()
      let found = days.get(holding.id)
      if (!found) {
        const known = book.entries(holding.id).filter(({ date }) => date <= day)
        found = holdingDays(holding, known, day, book.valuation(holding))
        days.set(holding.id, found)
      }
      return found
    },
    saveHolding(holding) {
      account.put('assets', holding.id, holding)
      read().holdings.set(holding.id, holding)
      forget(holding.id)
    },
    removeHolding(id) {
      const { holdings, entries, holdingOfEntry } = read()
      for (const entryId of entries.get(id)?.keys() ?? []) {
        account.remove('transactions', entryId)
        holdingOfEntry.delete(entryId)
      }
      account.remove('assets', id)
      entries.delete(id)
      holdings.delete(id)
      forget(id)
    },
    saveEntry(entry) {
      account.put('transactions', entry.id, entry)
      const { entries, holdingOfEntry } = read()
      const own = entries.get(entry.asset_id) ?? new Map<string, Entry>()
      entries.set(entry.asset_id, own.set(entry.id, entry))
      holdingOfEntry.set(entry.id, entry.asset_id)
      forget(entry.asset_id)
    },
    removeEntry(id) {
      const { entries, holdingOfEntry } = read()
      const holdingId = holdingOfEntry.get(id)
      if (!holdingId) return
      account.remove('transactions', id)
      entries.get(holdingId)?.delete(id)
      holdingOfEntry.delete(id)
      forget(holdingId)
    },
  }
  return book
}
