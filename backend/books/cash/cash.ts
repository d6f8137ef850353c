import type { CashAccount, CashEntry, CashSettings } from '../../../src/records/cash'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { fail } from '../../context'
import { chinaDate } from '../../market/calendar'
import { exchangeRate, isCurrency } from '../../market/currencies'
import { fromCny, mainCurrency, sum } from '../display'

/** A cash account as it is kept. Balances follow from the entries. */
export interface StoredCashAccount {
  id: string
  currency: string
  enabled: boolean
  interest_enabled: boolean
  annual_rate: number | null
  interest_days_basis: number
}

export type CashMove = Omit<CashEntry, 'id' | 'currency' | 'create_time'>

export const defaultCashSettings: Required<CashSettings> = {
  link_mode: 'manual',
  excluded_asset_ids: [],
  include_in_total: false,
  negative_prompt_shown_at: null,
}

export const cashSettings = (account: Account): Required<CashSettings> => ({
  ...defaultCashSettings,
  ...account.get('cash_settings', 'settings'),
})

export function cashAccounts(account: Account): CashAccount[] {
  const { today } = account
  const main = mainCurrency(account)
  const entries = account.list('cash_entries')
  return account.list('cash_accounts').map((cash) => {
    const own = entries.filter(({ currency }) => currency === cash.currency)
    const total = (direction: string, month = '') =>
      own.reduce(
        (sum, entry) =>
          entry.direction === direction && entry.entry_date.startsWith(month) ? sum + entry.amount : sum,
        0,
      )
    const balance = round(total('in') - total('out'), 2)
    const cny = balance * exchangeRate(cash.currency, today)
    return {
      ...cash,
      balance,
      display_balance: main === cash.currency ? balance : fromCny(cny, main, today),
      month_in: round(total('in', today.slice(0, 7)), 2),
      month_out: round(total('out', today.slice(0, 7)), 2),
    }
  })
}

/**
 * What the enabled accounts held on each date, in CNY. Like a holding's value, an entry counts from the day on
 * which it was recorded, unless earlier days are wanted too.
 */
export function cashValuesOn(account: Account, dates: string[], withEarlier: boolean): number[] {
  const enabled = new Set(cashAccounts(account).flatMap((cash) => (cash.enabled ? cash.currency : [])))
  const moves = account
    .list('cash_entries')
    .filter(({ currency }) => enabled.has(currency))
    .map(({ currency, direction, amount, entry_date, create_time }) => {
      const recorded = create_time && !withEarlier ? chinaDate(create_time) : entry_date
      const date = recorded > entry_date ? recorded : entry_date
      return { date, currency, amount: direction === 'in' ? amount : -amount }
    })
    .sort((one, other) => one.date.localeCompare(other.date))
  const balances = new Map<string, number>()
  let next = 0
  return dates.map((date) => {
    for (let move = moves[next]; move && move.date <= date; move = moves[++next]) {
      balances.set(move.currency, (balances.get(move.currency) ?? 0) + move.amount)
    }
    return sum([...balances].map(([currency, balance]) => balance * exchangeRate(currency, date)))
  })
}

/** The cash account of a currency, opened when there is none yet. */
export function ensureCashAccount(account: Account, currency: string): StoredCashAccount {
  if (!isCurrency(currency)) fail(422, '不支持该币种')
  const known = account.list('cash_accounts').find((cash) => cash.currency === currency)
  if (known) return known
  const opened: StoredCashAccount = {
    id: account.newId(),
    currency,
    enabled: true,
    interest_enabled: false,
    annual_rate: null,
    interest_days_basis: 360,
  }
  account.put('cash_accounts', opened.id, opened)
  return opened
}

export function requireCashAccount(account: Account, id: unknown, currency: string): StoredCashAccount {
  const cash = account.get('cash_accounts', id) ?? fail(404, '现金账户不存在')
  if (!cash.enabled) fail(422, '现金账户已停用')
  if (cash.currency !== currency) fail(422, '现金账户的币种与这笔交易不一致')
  return cash
}

export function bookCash(account: Account, { currency }: StoredCashAccount, move: CashMove) {
  const create_time = account.clock.now().toISOString()
  const entry: CashEntry = { id: account.newId(), currency, create_time, ...move }
  account.put('cash_entries', entry.id, entry)
}
