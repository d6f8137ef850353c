import type { CashAccount, CashEntry, CashSettings } from '../../src/records/cash'
import { fail, type Context } from '../context'
import { isCurrency } from '../market/currencies'
import { round } from '../market/prices'
import { fromCny, mainCurrency, sum } from './display'
import { chinaDate } from './trend'
import { exchangeRate } from '../market/currencies'

interface StoredAccount {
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

export const cashSettings = ({ store }: Context, owner: string): Required<CashSettings> => ({
  ...defaultCashSettings,
  ...store.get<CashSettings>('cash_settings', owner, 'settings'),
})

/** Balances follow from the entries; the accounts themselves keep none. */
export function cashAccounts(context: Context, owner: string): CashAccount[] {
  const { store, clock } = context
  const today = clock.today()
  const main = mainCurrency(context, owner)
  const entries = store.list<CashEntry>('cash_entries', owner)
  return store.list<StoredAccount>('cash_accounts', owner).map((account) => {
    const own = entries.filter(({ currency }) => currency === account.currency)
    const total = (direction: string, month = '') =>
      own.reduce(
        (sum, entry) =>
          entry.direction === direction && entry.entry_date.startsWith(month) ? sum + entry.amount : sum,
        0,
      )
    const balance = round(total('in') - total('out'), 2)
    const cny = balance * exchangeRate(account.currency, today)
    return {
      ...account,
      balance,
      display_balance: main === account.currency ? balance : fromCny(cny, main, today),
      month_in: round(total('in', today.slice(0, 7)), 2),
      month_out: round(total('out', today.slice(0, 7)), 2),
    }
  })
}

/**
 * What the enabled accounts held on each date, in CNY. Like a holding's value, an entry counts from the day on
 * which it was recorded, unless earlier days are wanted too.
 */
export function cashValuesOn(
  context: Context,
  owner: string,
  dates: string[],
  withEarlier: boolean,
): number[] {
  const enabled = new Set(cashAccounts(context, owner).flatMap((one) => (one.enabled ? one.currency : [])))
  const moves = context.store
    .list<CashEntry>('cash_entries', owner)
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

export function ensureCashAccount({ store }: Context, owner: string, currency: string) {
  if (!isCurrency(currency)) fail(422, '不支持该币种')
  if (store.list<StoredAccount>('cash_accounts', owner).some((account) => account.currency === currency))
    return
  const account: StoredAccount = {
    id: store.newId(),
    currency,
    enabled: true,
    interest_enabled: false,
    annual_rate: null,
    interest_days_basis: 360,
  }
  store.put('cash_accounts', owner, account.id, account)
}

export function requireCashAccount(
  { store }: Context,
  owner: string,
  id: unknown,
  currency: string,
): StoredAccount {
  const account = typeof id === 'string' ? store.get<StoredAccount>('cash_accounts', owner, id) : undefined
  if (!account) fail(404, '现金账户不存在')
  if (!account.enabled) fail(422, '现金账户已停用')
  if (account.currency !== currency) fail(422, '现金账户的币种与这笔交易不一致')
  return account
}

export function bookCash({ store, clock }: Context, owner: string, account: StoredAccount, move: CashMove) {
  const entry: CashEntry = {
    id: store.newId(),
    currency: account.currency,
    create_time: clock.now().toISOString(),
    ...move,
  }
  store.put('cash_entries', owner, entry.id, entry)
  return entry
}
