import type { CashAccount, CashEntry, CashSettings } from '../../../src/api/cash'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { exchangeRate, isCurrency } from '../../market/currencies'
import type { StoredCashAccount } from '../../schema/cash'
import { fromCny, mainCurrency } from '../display'

export type CashMove = Omit<CashEntry, 'id' | 'currency'>

const defaultCashSettings: Required<CashSettings> = {
  link_mode: 'manual',
  excluded_asset_ids: [],
  include_in_total: true,
  negative_prompt_shown_at: null,
}

export const cashSettings = (account: Account): Required<CashSettings> => ({
  ...defaultCashSettings,
  ...account.get('cash_settings', 'settings'),
})

export function cashAccounts(account: Account): CashAccount[] {
  const { book, today } = account
  const main = mainCurrency(account)
  return book.cash.accounts().map(({ interest_terms: _terms, ...cash }) => {
    const days = book.cash.days(cash.currency).filter(({ date }) => date <= today)
    const balance = days.at(-1)?.balance ?? 0
    const month = days.filter(({ date }) => date.startsWith(today.slice(0, 7)))
    const cny = balance * exchangeRate(cash.currency, today)
    return {
      ...cash,
      balance,
      display_balance: main === cash.currency ? balance : fromCny(cny, main, today),
      month_in: sum(month.map(({ received }) => received)),
      month_out: sum(month.map(({ spent }) => spent)),
    }
  })
}

/** A cash account's part in total assets: in its own currency, in CNY, and in the display currency. */
export interface CountedCash {
  currency: string
  own: number
  cny: number
  display: number
}

/** All accounts, including hidden ones; none if the user excludes cash from total assets. */
export function countedCash(account: Account): CountedCash[] {
  if (!cashSettings(account).include_in_total) return []
  return cashAccounts(account).map(({ currency, balance, display_balance }) => ({
    currency,
    own: balance,
    cny: round(balance * exchangeRate(currency, account.today), 2),
    display: display_balance ?? 0,
  }))
}

/**
 * Groups the accounts for a breakdown. If one is overdrawn, all are combined into one part, so that no part is
 * negative.
 */
export function cashParts(account: Account): CountedCash[][] {
  const accounts = countedCash(account)
  return accounts.some(({ cny }) => cny < 0) ? [accounts] : accounts.map((one) => [one])
}

/** The cash account of a currency. Creates it if it doesn't exist. */
export function ensureCashAccount(account: Account, currency: string): StoredCashAccount {
  const { book } = account
  if (!isCurrency(currency)) fail(422, '不支持该币种')
  const existing = book.cash.accounts().find((cash) => cash.currency === currency)
  if (existing) return existing
  const opened: StoredCashAccount = {
    id: account.newId(),
    currency,
    enabled: true,
    interest_enabled: false,
    annual_rate: null,
    interest_days_basis: 360,
  }
  book.cash.saveAccount(opened)
  return opened
}

/** The cash account of a currency, including a hidden one. Throws if it doesn't exist. */
export const findCashAccount = ({ book }: Account, currency: string): StoredCashAccount =>
  book.cash.accounts().find((cash) => cash.currency === currency) ?? fail(404, '现金账户不存在')

export function requireCashAccount(account: Account, id: unknown, currency: string): StoredCashAccount {
  const cash = account.get('cash_accounts', id) ?? fail(404, '现金账户不存在')
  if (!cash.enabled) fail(422, '现金账户已停用')
  if (cash.currency !== currency) fail(422, '现金账户的币种与这笔交易不一致')
  return cash
}

export function bookCash(account: Account, { currency }: StoredCashAccount, move: CashMove) {
  const create_time = account.clock.now().toISOString()
  const entry = { id: account.newId(), currency, create_time, ...move }
  account.book.cash.saveEntry(entry)
  return entry
}
