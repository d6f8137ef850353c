import {
  createdId,
  get,
  jsonBody,
  list,
  noContent,
  nullable,
  post,
  put,
  queryParams,
  record,
  remove,
} from './endpoint'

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
  /** Estimated for display: no part of the balance. */
  total_interest?: number
  month_interest?: number
}

export interface CashSettings {
  link_mode?: 'auto' | 'manual'
  excluded_asset_ids?: string[]
  include_in_total?: boolean
  /** When the user answered the question about a negative balance. */
  negative_prompt_shown_at?: string | null
}

/** What users record by hand. */
export const cashEntryTypes = ['deposit', 'withdraw', 'adjust'] as const
export type CashEntryType = (typeof cashEntryTypes)[number]
export type CashEntryCategory = 'manual' | 'buy' | 'sell' | 'dividend'

export interface CashEntry {
  id: string
  currency: string
  direction: 'in' | 'out'
  /** Without a sign. */
  amount: number
  entry_date: string
  /** An entry made by hand. */
  entry_type?: CashEntryType | null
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

/** Lists travel as ids with commas between them; "ungrouped" stands for holdings of no portfolio. */
export interface CashEntryFilter {
  categories?: string
  portfolio_id?: string
  asset_ids?: string
}

/** Money that came in and went out, with the number of entries. */
export interface CashFlows {
  in_total: number
  out_total: number
  count: number
}

export interface CashEntryPage {
  items: CashEntry[]
  summary?: CashFlows
}

/** Newest first, and only where there are entries. */
export interface CashEntryYear extends CashFlows {
  year: string
  months: (CashFlows & { month: string })[]
}

export interface CashEntryRequest {
  currency: string
  entry_type: CashEntryType
  amount?: number
  /** Of a correction: what the account holds afterwards. */
  target_balance?: number
  remark: string
}

export interface CashInterestSettings {
  interest_enabled: boolean
  /** A fraction. */
  annual_rate: number | null
  /** 366 stands for the real days of each year. */
  interest_days_basis: number
}

/** Newest first. */
export interface CashInterestYear {
  year: string
  total_interest: number
  days: number
  months: { month: string; total_interest: number; days: number }[]
}

export interface CashInterestDay {
  record_date: string
  /** What the account held at the end of the day before. */
  principal: number
  daily_interest: number
}

export interface CashLinkCandidate {
  id: string
  name: string
  code: string
  currency: string
  portfolio_name: string
  is_cash_like: boolean
}

/** In one currency; less than nothing where the trades brought more than they took. */
export interface MoneyBack {
  currency: string
  amount: number
}

export const getCashSettings = get('/cash/settings', record<CashSettings>())
export const updateCashSettings = put('/cash/settings', noContent, jsonBody<CashSettings>())
/** The user has answered a question that is asked only once. */
export const markCashIntro = post(
  '/cash/mark-intro',
  noContent,
  jsonBody<{ field: 'negative_prompt_shown_at' }>(),
)
export const getCashAccounts = get(
  '/cash/accounts',
  list<CashAccount>(),
  queryParams<{ ensure?: boolean; include_disabled?: boolean; currency?: string }>(),
)
export const getCashSummary = get('/cash/summary', record<CashSummary>('accounts'))
export const getCashEntries = get(
  '/cash/entries/by-transactions',
  list<CashEntry>(),
  queryParams<{ ids: string }>(),
)
export const getCashEntry = get('/cash/entries/by-transaction/:id', nullable(record<CashEntry>('id')))
export const getCashLink = get('/cash/assets/:id/link', record<AssetCashLink>('mode'))
export const setCashLink = put(
  '/cash/assets/:id/link',
  noContent,
  jsonBody<{ mode: Exclude<CashLinkMode, 'asset'> }>(),
)

export const getCashAccountEntries = get(
  '/cash/accounts/:currency/entries',
  record<CashEntryPage>('items'),
  queryParams<
    CashEntryFilter & { limit?: number; offset?: number; start_date?: string; end_date?: string }
  >(),
)
export const getCashAccountMonths = get(
  '/cash/accounts/:currency/months',
  list<CashEntryYear>(),
  queryParams<CashEntryFilter>(),
)
export const createCashEntry = post('/cash/entries', createdId, jsonBody<CashEntryRequest>())
export const deleteCashEntry = remove(
  '/cash/entries/:id',
  noContent,
  queryParams<{ unlink_from_transaction?: boolean }>(),
)
export const toggleCashAccount = post(
  '/cash/accounts/:currency/toggle',
  noContent,
  jsonBody<{ enabled: boolean }>(),
)
export const updateCashInterest = put(
  '/cash/accounts/:currency/interest',
  noContent,
  jsonBody<CashInterestSettings>(),
)
export const getCashInterestMonths = get('/cash/interest/:currency/months', list<CashInterestYear>())
export const getCashInterestDays = get(
  '/cash/interest/:currency/days',
  list<CashInterestDay>(),
  queryParams<{ month: string }>(),
)
/** What comes back to cash accounts and other assets when a holding or a portfolio is deleted. */
export const getMoneyBack = get(
  '/cash/money-back',
  list<MoneyBack>(),
  queryParams<{ asset_id?: string; portfolio_id?: string }>(),
)
/** All holdings whose trades can move cash, or those whose name or code holds the keyword. */
export const getCashLinkCandidates = get(
  '/cash/link-candidates',
  list<CashLinkCandidate>(),
  queryParams<{ keyword?: string }>(),
)
