import type { Transaction } from '../../src/api/trades'

/** A stored transaction. A baseline ("initial" or "calibration") may also set cost and profit. */
export interface Entry extends Transaction {
  /** The unit cost that a baseline sets, in the asset's currency. */
  original_cost_price?: number | null
  cumulative_pnl_original?: number | null
  /** The user typed the price. It applies until the market publishes a newer one. */
  has_typed_price?: boolean
  /** The debt that was repaid. */
  liability_id?: string
  /** The dividend that the transaction records. Null if unknown; missing if recorded before dividends had ids. */
  dividend_id?: string | null
  /** Booked by the app, with the same date and figures since, so that it follows corrections of earlier trades. */
  is_automatic?: true
  /** An imported trade, or a payment, that a quantity stated by the user may already include. */
  may_be_in_opening?: true
  /**
   * For a reinvested dividend: the account that received it before. It is used again if the dividend is changed back
   * to cash.
   */
  paid_into?: Pick<Transaction, 'linked_asset_id' | 'cash_account_id'>
  /** Profit figures of a custom asset, entered with this correction, in its currency. */
  told_profits?: ManualProfits
}

export interface ManualProfits {
  position?: number
  cumulative?: number
}

/** A stored purchase or sale that waits for its net asset value. */
export interface StoredPending {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  nav_date: string
  /** A net asset value typed by the user. */
  price: number | null
  amount: number | null
  quantity: number | null
  fee: number | null
  remark: string
  linked_asset_id: string | null
  cash_account_id: string | null
  create_time: string
  /** Why the last attempt to book the order failed. */
  failure_reason?: string
}

/** An order that became a transaction, which contains its figures. */
export interface StoredPendingRecord {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  nav_date: string
  transaction_id: string
  complete_mode: 'auto' | 'manual'
  completed_time: string
}
