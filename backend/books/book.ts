import type { Context } from '../context'
import type { Store } from '../store'
import type { Holding } from './holding'
import type { Entry } from './ledger'
import { valueHolding, type Valuation } from './valuation'

/** The holdings of one user with their entries, kept in memory beside the store. */
export interface Book {
  /** Grows with every change. */
  readonly version: number
  holdings(): Holding[]
  holding(id: string): Holding | undefined
  /** Oldest first; entries of one day in the order in which they were recorded. */
  entries(holdingId: string): Entry[]
  entry(id: string): Entry | undefined
  valuation(holding: Holding): Valuation
  /** All changes of the work, in store and memory, or none when it throws. */
  change<T>(work: (writer: BookWriter) => T): T
}

export interface BookWriter {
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
  day: string
}

interface Shelved {
  book: Book
  /** The state of the store when it was last looked at. */
  revision: number
}

const shelves = new WeakMap<Store, Map<string, Shelved>>()

export function bookOf(context: Context, owner: string): Book {
  let shelf = shelves.get(context.store)
  if (!shelf) shelves.set(context.store, (shelf = new Map()))
  const kept = shelf.get(owner)
  if (kept && !isGone(context.store, owner, kept)) return kept.book
  const book = openBook(context, owner)
  shelf.set(owner, { book, revision: context.store.revision(owner) })
  return book
}

/** An account that was deleted takes its books with it. */
function isGone(store: Store, owner: string, kept: Shelved): boolean {
  const revision = store.revision(owner)
  if (revision === kept.revision) return false
  kept.revision = revision
  const [first] = kept.book.holdings()
  return first !== undefined && store.get('assets', owner, first.id) === undefined
}

function readPages({ store, clock }: Context, owner: string): Pages {
  const holdings = new Map(store.list<Holding>('assets', owner).map((holding) => [holding.id, holding]))
  const entries: Pages['entries'] = new Map()
  const holdingOfEntry: Pages['holdingOfEntry'] = new Map()
  for (const entry of store.list<Entry>('transactions', owner)) {
    holdingOfEntry.set(entry.id, entry.asset_id)
    const own = entries.get(entry.asset_id)
    if (own) own.set(entry.id, entry)
    else entries.set(entry.asset_id, new Map([[entry.id, entry]]))
  }
  return { holdings, entries, holdingOfEntry, sorted: new Map(), valuations: new Map(), day: clock.today() }
}

function openBook(context: Context, owner: string): Book {
  const { store, clock } = context
  let pages: Pages | undefined
  let version = 0

  function read(): Pages {
    pages ??= readPages(context, owner)
    if (pages.day !== clock.today()) {
      pages.day = clock.today()
      pages.valuations.clear()
    }
    return pages
  }

  function forget(holdingId: string) {
    pages?.sorted.delete(holdingId)
    pages?.valuations.delete(holdingId)
  }

  const writer: BookWriter = {
    saveHolding(holding) {
      store.put('assets', owner, holding.id, holding)
      read().holdings.set(holding.id, holding)
      forget(holding.id)
    },
    removeHolding(id) {
      const { holdings, entries, holdingOfEntry } = read()
      for (const entryId of entries.get(id)?.keys() ?? []) {
        store.remove('transactions', owner, entryId)
        holdingOfEntry.delete(entryId)
      }
      store.remove('assets', owner, id)
      entries.delete(id)
      holdings.delete(id)
      forget(id)
    },
    saveEntry(entry) {
      store.put('transactions', owner, entry.id, entry)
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
      store.remove('transactions', owner, id)
      entries.get(holdingId)?.delete(id)
      holdingOfEntry.delete(id)
      forget(holdingId)
    },
  }

  const book: Book = {
    get version() {
      return version
    },
    holdings: () => [...read().holdings.values()],
    holding: (id) => read().holdings.get(id),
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
    change(work) {
      read()
      try {
        return store.transaction(() => work(writer))
      } catch (error) {
        // The store has rolled back; the memory is read anew.
        pages = undefined
        throw error
      } finally {
        version++
      }
    },
  }
  return book
}
