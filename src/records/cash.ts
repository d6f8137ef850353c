import { asks, done, get, list, orNone, post, put, record, sends } from './endpoint'

/** How the trades of one holding move cash. "asset" stands for a holding with its own funding asset. */
export type CashLinkMode = 'inherit' | 'cash' | 'none' | 'asset'

export interface AssetCashLink {
  mode: CashLinkMode
  linked_asset_name: string
  global_active: boolean
  global_link_mode: 'auto' | 'manual'
}

/** Amounts are in the account's own currency. */
export interface CashAccount {
  id: string
  currency: string
  enabled: boolean
  balance: number
  display_balance?: number | null
  month_in?: number
  month_out?: number
  interest_enabled?: boolean
  /** A fraction. */
  annual_rate?: number | null
  interest_days_basis?: number
}

export interface CashSettings {
  link_mode?: 'auto' | 'manual'
  excluded_asset_ids?: string[]
  include_in_total?: boolean
  /** When the user answered the question about a negative balance. */
  negative_prompt_shown_at?: string | null
}

export interface CashEntry {
  id: string
  currency: string
  direction: 'in' | 'out'
  /** Without a sign. */
  amount: number
  entry_date: string
  /** An entry made by hand. */
  entry_type?: 'deposit' | 'withdraw' | 'adjust' | null
  /** The trade that moved the cash. */
  transaction_id?: string | null
  transaction_type?: string | null
  asset_id?: string | null
  asset_name?: string | null
  portfolio_id?: string | null
  balance_after?: number
  remark?: string
  create_time?: string
}

export interface CashSummary {
  display_currency: string
  accounts: CashAccount[]
}

export const getCashSettings = get('/cash/settings', record<CashSettings>())
export const updateCashSettings = put('/cash/settings', done, sends<CashSettings>())
/** The user has answered a question that is asked only once. */
export const markCashIntro = post('/cash/mark-intro', done, sends<{ field: 'negative_prompt_shown_at' }>())
export const getCashAccounts = get(
  '/cash/accounts',
  list<CashAccount>(),
  asks<{ ensure?: boolean; include_disabled?: boolean; currency?: string }>(),
)
export const getCashSummary = get('/cash/summary', record<CashSummary>('accounts'))
export const getCashEntries = get('/cash/entries/by-transactions', list<CashEntry>(), asks<{ ids: string }>())
export const getCashEntry = get('/cash/entries/by-transaction/:id', orNone(record<CashEntry>('id')))
export const getCashLink = get('/cash/assets/:id/link', record<AssetCashLink>('mode'))
export const setCashLink = put(
  '/cash/assets/:id/link',
  done,
  sends<{ mode: Exclude<CashLinkMode, 'asset'> }>(),
)
