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

/** How the trades of a holding change cash accounts. "asset": another asset pays for them. */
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
  /** A fraction, e.g. 0.02. */
  annual_rate?: number | null
  interest_days_basis?: number
  /** An estimate for display, not part of the balance. */
  total_interest?: number
  month_interest?: number
}

export interface CashSettings {
  link_mode?: 'auto' | 'manual'
  excluded_asset_ids?: string[]
  include_in_total?: boolean
  /** When the app asked the user about a negative balance. */
  negative_prompt_shown_at?: string | null
}

/** The types of entries that users record. */
export const cashEntryTypes = ['deposit', 'withdraw', 'adjust'] as const
export type CashEntryType = (typeof cashEntryTypes)[number]
export type CashEntryCategory = 'manual' | 'buy' | 'sell' | 'dividend'

export interface CashEntry {
  id: string
  currency: string
  direction: 'in' | 'out'
  /** Always positive. */
  amount: number
  entry_date: string
  /** Only for entries that the user recorded. */
  entry_type?: CashEntryType | null
  /** The trade that caused the entry. */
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

/** Lists are ids separated by commas; "ungrouped" means holdings without a portfolio. */
export interface CashEntryFilter {
  categories?: string
  portfolio_id?: string
  asset_ids?: string
}

export interface CashFlows {
  in_total: number
  out_total: number
  count: number
}

export interface CashEntryPage {
  items: CashEntry[]
  summary?: CashFlows
}

/** Years and months are sorted newest first. Those without entries are omitted. */
export interface CashEntryYear extends CashFlows {
  year: string
  months: (CashFlows & { month: string })[]
}

export interface CashEntryRequest {
  currency: string
  entry_type: CashEntryType
  amount?: number
  /** For a correction: the new balance. */
  target_balance?: number
  remark: string
}

export interface CashInterestSettings {
  interest_enabled: boolean
  /** A fraction, e.g. 0.02. */
  annual_rate: number | null
  /** 366 means the actual number of days in the year. */
  interest_days_basis: number
}

/** Years and months are sorted newest first. */
export interface CashInterestYear {
  year: string
  total_interest: number
  days: number
  months: { month: string; total_interest: number; days: number }[]
}

export interface CashInterestDay {
  record_date: string
  /** The balance at the end of the previous day. */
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

/**
 * The money in one currency that a deletion returns to cash accounts and linked assets; negative if the deleted
 * trades brought in more than they cost.
 */
export interface MoneyBack {
  currency: string
  amount: number
}

export const getCashSettings = get('/cash/settings', record<CashSettings>())
export const updateCashSettings = put('/cash/settings', noContent, jsonBody<CashSettings>())
/** Records that the user has seen a question that is asked only once. */
export const markCashIntro = post(
  '/cash/mark-intro',
  noContent,
  jsonBody<{ field: 'negative_prompt_shown_at' }>(),
)
export const getCashAccounts = get(
  '/cash/accounts',
  list<CashAccount>(undefined, [{ enabled: false, balance: 0 }]),
  queryParams<{ ensure?: boolean; include_disabled?: boolean; currency?: string }>(),
)
export const getCashSummary = get('/cash/summary', record<CashSummary>('accounts', { accounts: [] }))
export const getCashEntries = get(
  '/cash/entries/by-transactions',
  list<CashEntry>(),
  queryParams<{ ids: string }>(),
)
export const getCashEntry = get('/cash/entries/by-transaction/:id', nullable(record<CashEntry>('id')))
export const getCashLink = get(
  '/cash/assets/:id/link',
  record<AssetCashLink>('mode', { mode: 'inherit', linked_asset_name: '' }),
)
export const setCashLink = put(
  '/cash/assets/:id/link',
  noContent,
  jsonBody<{ mode: Exclude<CashLinkMode, 'asset'> }>(),
)

export const getCashAccountEntries = get(
  '/cash/accounts/:currency/entries',
  record<CashEntryPage>('items', { items: [] }),
  queryParams<
    CashEntryFilter & { limit?: number; offset?: number; start_date?: string; end_date?: string }
  >(),
)
const noFlows = { in_total: 0, out_total: 0, count: 0 }
export const getCashAccountMonths = get(
  '/cash/accounts/:currency/months',
  list<CashEntryYear>(undefined, [{ ...noFlows, months: [noFlows] }]),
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
const noInterest = { total_interest: 0, days: 0 }
export const getCashInterestMonths = get(
  '/cash/interest/:currency/months',
  list<CashInterestYear>(undefined, [{ ...noInterest, months: [noInterest] }]),
)
export const getCashInterestDays = get(
  '/cash/interest/:currency/days',
  list<CashInterestDay>(),
  queryParams<{ month: string }>(),
)
/** The money that returns to cash accounts and other assets if a holding or portfolio is deleted. */
export const getMoneyBack = get(
  '/cash/money-back',
  list<MoneyBack>(),
  queryParams<{ asset_id?: string; portfolio_id?: string }>(),
)
/** The holdings whose trades can change cash, optionally only those whose name or code contains the keyword. */
export const getCashLinkCandidates = get(
  '/cash/link-candidates',
  list<CashLinkCandidate>(undefined, [{ code: '' }]),
  queryParams<{ keyword?: string }>(),
)
