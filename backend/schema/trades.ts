import type { Transaction } from '../../src/api/trades'

/** A transaction as it is kept. A baseline ("initial", "calibration") may also set cost and profit. */
export interface Entry extends Transaction {
  /** Unit cost in the own currency that a baseline sets, and the same in CNY where it was given. */
  original_cost_price?: number | null
  cost_price?: number | null
  cumulative_pnl_original?: number | null
  /** The user typed its price over the market's; it holds until a newer one is published. */
  has_typed_price?: boolean
  /** The debt that it paid. */
  liability_id?: string
  /** The dividend that it records; null while nobody said which, and missing where nobody could. */
  dividend_id?: string | null
  /** Of a dividend that became units: where its money had gone, and goes should it be money after all. */
  paid_into?: Pick<Transaction, 'linked_asset_id' | 'cash_account_id'>
  /** What the user said with a correction that a custom asset has brought, in its own currency. */
  told_profits?: ToldProfits
}

export interface ToldProfits {
  position?: number
  cumulative?: number
}

/** A buy or sell that waits for its net value, as it is kept. */
export interface StoredPending {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  nav_date: string
  /** A net value that the user typed. */
  price: number | null
  amount: number | null
  quantity: number | null
  fee: number | null
  remark: string
  linked_asset_id: string | null
  cash_account_id: string | null
  create_time: string
  /** Of the last try to book it. */
  failure_reason?: string
}

/** An order that became a transaction; what came of it stands in the books. */
export interface StoredPendingRecord {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  nav_date: string
  transaction_id: string
  complete_mode: 'auto' | 'manual'
  completed_time: string
}
