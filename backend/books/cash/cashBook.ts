import type { CashEntry } from '../../../src/api/cash'
import { oldestFirst } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { UserRepository } from '../../accounts/userRepository'
import type { StoredCashAccount } from '../../schema/cash'

/** A day with cash entries, and the balance at its end. */
export interface CashDay {
  date: string
  received: number
  spent: number
  balance: number
}

/** The cash accounts of one user with their entries, cached in memory. */
export interface CashBook {
  accounts(): StoredCashAccount[]
  /** In the order in which they were recorded. */
  entries(currency: string): CashEntry[]
  entriesOf(tradeId: string): CashEntry[]
  /** The days with entries, oldest first. */
  days(currency: string): CashDay[]
  saveAccount(account: StoredCashAccount): void
  saveEntry(entry: CashEntry): void
  removeEntry(entry: CashEntry): void
}

interface Pages {
  accounts: Map<string, StoredCashAccount>
  /** By currency, then by id. */
  entries: Map<string, Map<string, CashEntry>>
  byTrade: Map<string, Map<string, CashEntry>>
  days: Map<string, CashDay[]>
  /** The store's revision when the data was read. */
  revision: number
}

function file(groups: Map<string, Map<string, CashEntry>>, key: string, entry: CashEntry) {
  const group = groups.get(key)
  if (group) group.set(entry.id, entry)
  else groups.set(key, new Map([[entry.id, entry]]))
}

function put({ entries, byTrade }: Pages, entry: CashEntry) {
  file(entries, entry.currency, entry)
  if (entry.transaction_id) file(byTrade, entry.transaction_id, entry)
}

/** Sums up entries by day, oldest first. */
export function cashDays(entries: Iterable<CashEntry>, dateOf: (entry: CashEntry) => string): CashDay[] {
  const days = new Map<string, CashDay>()
  for (const entry of entries) {
    const { direction, amount } = entry
    const date = dateOf(entry)
    const day = days.get(date) ?? { date, received: 0, spent: 0, balance: 0 }
    if (direction === 'in') day.received += amount
    else day.spent += amount
    days.set(date, day)
  }
  let balance = 0
  return [...days.values()]
    .sort(oldestFirst(({ date }) => date))
    .map((day) => ({ ...day, balance: (balance = round(balance + day.received - day.spent, 2)) }))
}

/** Former versions stored the payment of an opening baseline with the baseline's type instead of as a purchase. */
function asPurchase(entry: CashEntry): CashEntry {
  const isBaseline = ['initial', 'calibration'].includes(entry.transaction_type ?? '')
  return isBaseline ? { ...entry, transaction_type: 'buy' } : entry
}

export function openCashBook(account: UserRepository): CashBook {
  let pages: Pages | undefined

  function read(): Pages {
    if (pages?.revision !== account.revision()) {
      const accounts = new Map(account.list('cash_accounts').map((cash) => [cash.id, cash]))
      const revision = account.revision()
      pages = { accounts, entries: new Map(), byTrade: new Map(), days: new Map(), revision }
      for (const entry of account.list('cash_entries')) put(pages, asPurchase(entry))
    }
    return pages
  }

  return {
    accounts: () => [...read().accounts.values()],
    entries: (currency) => [...(read().entries.get(currency)?.values() ?? [])],
    entriesOf: (tradeId) => [...(read().byTrade.get(tradeId)?.values() ?? [])],
    days(currency) {
      const { entries, days } = read()
      let cached = days.get(currency)
      if (!cached) {
        cached = cashDays(entries.get(currency)?.values() ?? [], ({ entry_date }) => entry_date)
        days.set(currency, cached)
      }
      return cached
    },
    saveAccount(cash) {
      account.put('cash_accounts', cash.id, cash)
      read().accounts.set(cash.id, cash)
    },
    saveEntry(entry) {
      account.put('cash_entries', entry.id, entry)
      put(read(), entry)
      read().days.delete(entry.currency)
    },
    removeEntry(entry) {
      account.remove('cash_entries', entry.id)
      const { entries, byTrade, days } = read()
      entries.get(entry.currency)?.delete(entry.id)
      byTrade.get(entry.transaction_id ?? '')?.delete(entry.id)
      days.delete(entry.currency)
    },
  }
}
