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
