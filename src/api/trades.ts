import type { Asset, DividendMode, ProfitStatus } from './assets'
import { get, jsonBody, list, noContent, post, postQuery, put, queryParams, record, remove } from './endpoint'
import type { AssetType } from './market'

/** The types of transactions that users record. */
export type TransactionType = 'buy' | 'sell' | 'dividend' | 'adjustment'

/** The meaning of a transaction's date: the day of the entry, of the trade, or of the net asset value. */
export type DateKind = 'entry' | 'trade' | 'nav'

/** The itemised fees of a trade through Hong Kong Connect, in CNY. */
export interface FeeDetail {
  v: 1
  market: string
  direction: 'buy' | 'sell'
  currency: 'CNY'
  items: { key: string; amount: number }[]
  total: number
}

export interface FeeItem {
  key: string
  label: string
  /** Hidden until the user adds this fee, whose name can be changed. */
  optional: boolean
}

export interface FeeItemsResponse {
  scenes: Record<string, Record<string, FeeItem[]>>
}

/**
 * The data of a preview and of the following write. Amounts are in CNY, those with `original_` in the asset's
 * currency. The amount of a purchase includes the fee, that of a sale doesn't.
 */
export interface TransactionPayload {
  asset_id: string
  portfolio_id: string
  type: TransactionType
  sub_type?: DividendMode
  date: string
  as_of_date: string
  date_kind: DateKind
  amount: number
  quantity: number
  fee: number
  original_amount: number
  original_fee?: number
  original_currency: string
  exchange_rate: number
  original_price?: number | null
  price?: number | null
  /** The amount of a cash dividend before tax. */
  gross_amount?: number | null
  settlement_currency?: 'CNY'
  fee_detail?: FeeDetail | null
  remark: string
  /** The id of the recorded dividend, if known; "own" for a dividend that isn't in the market data. */
  dividend_id?: string
  linked_asset_id?: string
  client_supports_cash?: boolean
  cash_account_id?: string
}

export interface TransactionPreviewResult {
  /** The type of warning, e.g. "anchor_lock", "same_day_anchor" or "adjustment"; empty without a warning. */
  alert_type?: string | null
  alert_title?: string | null
  alert_content?: string | null
  need_calibration?: boolean
  date?: string
  remark?: string
  amount?: number | null
  original_amount?: number | null
  quantity?: number | null
  fee?: number | null
  original_fee?: number | null
  before_qty?: number | null
  after_qty?: number | null
  delta_qty?: number | null
  /** In the asset's own currency. */
  current_price?: number | null
  price_date?: string | null
  before_amount?: number | null
  original_before_amount?: number | null
  after_amount?: number | null
  original_after_amount?: number | null
  cost_status?: ProfitStatus | null
  cumulative_pnl_status?: ProfitStatus | null
  position_pnl?: number | null
}

export interface TransactionCreated {
  id: string
  asset_id: string
  /** Tells the user why the asset needs another calibration after this transaction. Empty if it needs none. */
  anchor_warning?: string | null
}

export interface Transaction {
  id: string
  asset_id: string
  portfolio_id: string
  asset_name?: string
  asset_code?: string
  asset_type?: AssetType | null
  portfolio_name?: string
  date: string
  date_kind?: DateKind
  type: TransactionType | 'initial' | 'calibration' | (string & {})
  /** The effect on the holding, if `type` doesn't name it. */
  type_group?: 'buy' | 'sell' | 'dividend' | 'other'
  /** "cash" or "reinvest" for dividends; for other types a detail such as "initial" or "align". */
  sub_type?: string | null
  quantity?: number | null
  price?: number | null
  original_price?: number | null
  amount?: number | null
  original_amount?: number | null
  /**
   * The amount of a cash dividend before tax, in CNY if `settlement_currency` is CNY, otherwise in the asset's
   * currency.
   */
  gross_amount?: number | null
  fee?: number | null
  original_fee?: number | null
  fee_detail?: FeeDetail | null
  exchange_rate?: number | null
  original_currency?: string
  settlement_currency?: string | null
  remark?: string
  /**
   * "main" for the transaction that the user recorded, "counterpart" for the one created with it in the linked asset.
   */
  linked_role?: 'main' | 'counterpart' | null
  linked_asset_id?: string | null
  linked_asset_name?: string | null
  linked_transaction_id?: string | null
  cash_account_id?: string | null
  /** A past transaction with only date, type and amount. */
  is_simple?: boolean
  is_pending?: boolean
  nav_ready?: boolean
  /** Why a pending order couldn't be executed after its net asset value was published. */
  failure_reason?: string | null
  is_hk_connect?: boolean
  create_time?: string
}

/** A transaction with the additional data of its own page. */
export interface TransactionDetail extends Transaction {
  as_of_date: string
  update_time?: string | null
  /** Set if there is a `linked_counterpart`. */
  linked_group_id: string | null
  linked_counterpart: {
    transaction_id?: string | null
    asset_id?: string | null
    asset_name?: string | null
    /** Instead of a holding, the debt that was repaid. */
    liability_id?: string | null
    liability_name?: string | null
    type: string
    quantity: number
    /** In CNY. */
    amount: number
  } | null
  asset_info: Asset
  /** The figures that a baseline set. */
  anchor_info: {
    cost_price?: {
      original_cost_price_at_anchor: number
      quantity_at_anchor: number
      /** Only in old baselines, which included dividends without transactions. */
      cumulative_cash_dividend_at_anchor?: number | null
    }
    cum_pnl?: { value_original: number }
  } | null
}

export interface SameDayDuplicate {
  matched_date: string
  direction: string
  existing_amount: number
  existing_quantity?: number | null
}

export interface SameDayCheck {
  duplicate: SameDayDuplicate | null
}

/** A purchase or sale recorded before its net asset value is published. Amounts are in `original_currency`. */
export interface PendingTransaction {
  id: string
  asset_id: string
  asset_name?: string
  asset_code?: string
  asset_type?: AssetType | null
  portfolio_id: string
  portfolio_name?: string
  direction: 'buy' | 'sell'
  nav_date: string
  nav_ready: boolean
  /** Why the order couldn't be executed after its net asset value was published. */
  failure_reason?: string | null
  nav_price?: number | null
  /** For a purchase, includes the fee. */
  amount?: number | null
  quantity?: number | null
  /** Null if the fee is unknown; the user must complete the order then. */
  fee?: number | null
  remark?: string
  linked_asset_id?: string | null
  /** Missing although there is an id: the asset was deleted. */
  linked_asset_name?: string | null
  cash_account_id?: string | null
  cash_account_currency?: string | null
  original_currency?: string
  exchange_rate?: number | null
  create_time?: string
}

/** The result of an order that waited for its price. */
export interface PendingTransactionRecord {
  id: string
  direction: 'buy' | 'sell'
  asset_name?: string
  asset_code?: string
  portfolio_id?: string
  portfolio_name?: string
  nav_date?: string
  /** "revoked": the order's transaction has been deleted since. */
  status: 'completed' | 'revoked' | (string & {})
  /** "auto": executed without the user. */
  complete_mode?: 'auto' | 'manual' | (string & {})
  completed_time?: string
  transaction_id?: string | null
  failure_reason?: string | null
  final_currency?: string | null
  original_currency?: string | null
  final_amount?: number | null
  final_price?: number | null
  final_quantity?: number | null
  final_fee?: number | null
}

/** Numbers are texts, as typed. */
export interface PendingTransactionPayload {
  asset_id: string
  portfolio_id: string
  direction: 'buy' | 'sell'
  nav_date: string
  remark?: string
  amount?: string
  quantity?: string
  fee?: string
  linked_asset_id?: string
  cash_account_id?: string
}

export interface PendingTransactionChange {
  price?: string
  quantity?: string
  amount?: string
  fee?: string | null
  remark: string
  linked_asset_id?: string | null
  cash_account_id?: string | null
}

/** `converted`: the order has become a transaction. */
export type PendingTransactionSaved = Partial<PendingTransaction> & { converted: boolean }

export interface SameDayParams {
  asset_id: string
  date: string
  direction: string
  sub_type?: DividendMode
  price?: number
  quantity?: number
  amount?: number
  fee?: number
}

export interface TransactionPage {
  items: Transaction[]
  total: number
}

export interface PageParams {
  skip?: number
  limit?: number
}

export interface BatchDeleted {
  deleted?: number
  simple_deleted?: number
  pending_deleted?: number
  skipped?: unknown[]
}

export interface TransactionSaved {
  anchor_warning?: string | null
  duplicate_warning?: SameDayDuplicate | null
}

/** How many days in the future a transaction of a custom asset can be dated. */
export const maxDaysAhead = 3652

export const findSameDay = get(
  '/transactions/check-same-day',
  record<SameDayCheck>('duplicate', { duplicate: null }),
  queryParams<SameDayParams>(),
)
export const previewTransaction = postQuery(
  '/transactions/preview',
  record<TransactionPreviewResult>(),
  jsonBody<TransactionPayload>(),
)
export const createTransaction = post(
  '/transactions/',
  record<TransactionCreated>('id'),
  jsonBody<TransactionPayload>(),
)
export const getTransactions = get(
  '/transactions/',
  list<Transaction>('items'),
  queryParams<PageParams & { asset_id: string; include_pending?: boolean; type?: string }>(),
)
export const getPortfolioTransactions = get(
  '/transactions/portfolio-records',
  record<TransactionPage>('items', { items: [] }),
  queryParams<PageParams & { portfolio_id: string; asset_id?: string; type?: string }>(),
)
export const getAccountTransactions = get(
  '/transactions/account-records',
  record<TransactionPage>('items', { items: [] }),
  queryParams<PageParams & { portfolio_id?: string; type?: string }>(),
)
export const getTransaction = get(
  '/transactions/:id/detail',
  record<TransactionDetail>('id', { asset_info: {} }),
)
export const updateTransaction = put(
  '/transactions/:id',
  record<TransactionSaved>(),
  jsonBody<Partial<TransactionPayload>>(),
)
export const deleteTransaction = remove('/transactions/:id', noContent)
export const maxDeletedAtOnce = 200
/** Also deletes pending orders and transactions with only an amount. */
export const deleteTransactions = post(
  '/transactions/batch-delete',
  record<BatchDeleted>(),
  jsonBody<{ ids: string[] }>(),
)
export const deleteCounterpart = remove('/transactions/:id/linked-counterpart', noContent)

export const getPendingTransactions = get('/pending-transactions/', list<PendingTransaction>())
export const createPendingTransaction = post(
  '/pending-transactions/',
  record<PendingTransaction>('id'),
  jsonBody<PendingTransactionPayload>(),
)
export const getPendingRecords = get(
  '/pending-transactions/records',
  record<{ items: PendingTransactionRecord[]; total: number }>('items', { items: [], total: 0 }),
  queryParams<PageParams & { portfolio_id?: string }>(),
)
export const getPendingTransaction = get('/pending-transactions/:id', record<PendingTransaction>('id'))
export const updatePendingTransaction = put(
  '/pending-transactions/:id',
  record<PendingTransactionSaved>('converted'),
  jsonBody<PendingTransactionChange>(),
)
export const deletePendingTransaction = remove('/pending-transactions/:id', noContent)

export const getFeeItems = get(
  '/config/fee-items',
  record<FeeItemsResponse>('scenes'),
  queryParams<{ scene: string; direction: string }>(),
)
