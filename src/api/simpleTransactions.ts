import { jsonBody, noContent, post, postQuery, put, record, remove } from './endpoint'

/**
 * A past transaction that is recorded later. With price and quantity it counts like any other; with only an amount,
 * it counts for the annual return alone. Amounts are in the holding's currency.
 */
export interface BackfillItem {
  direction: 'buy' | 'sell' | 'dividend'
  /** Only for dividends. */
  sub_type?: 'cash' | 'reinvest'
  tx_date: string
  /** Determines the order of trades on the same day. */
  tx_time?: string
  amount: number
  price?: number
  quantity?: number
  fee?: number
  /** The amount in CNY of a trade or dividend through Hong Kong Connect, if known. */
  settled_amount?: number
  remark?: string
  /** Save although an equal entry exists. */
  allow_duplicate?: boolean
}

/**
 * Guesses whether an amount of a Hong Kong Connect trade is in CNY or HKD. One HKD has always been worth 0.78 to 0.94
 * CNY since Hong Kong Connect started.
 */
export const isInYuan = (amount: number, worth: number) => amount > worth * 0.75 && amount < worth * 0.97

export interface SimpleBatch {
  asset_id: string
  portfolio_id?: string
  /** "auto" also accepts items with only an amount. */
  mode: 'full' | 'auto'
  /** Skips conflicting items. If missing, a conflict rejects the whole batch. */
  conflict_policy?: 'skip_conflicts'
  items: BackfillItem[]
}

export interface SkippedItem {
  tx_date: string
  direction: string
  sub_type?: string
  reason: 'duplicate_in_batch' | 'duplicate' | (string & {})
}

export interface SimpleBatchResult {
  created: number
  items: { id: string; full: boolean }[]
  skipped: SkippedItem[]
}

/** A conflicting item of a rejected batch; `index` is its position in the request. */
export interface BatchConflict {
  index: number
  direction: string
  tx_date: string
}

export interface DuplicateParams {
  direction: string
  tx_date: string | null
  sub_type?: string
  amount?: number
  price?: number
  fee?: number
  quantity?: number
}

export interface DuplicateHit {
  index: number
  matched_date: string
  direction: string
  existing_amount: number
  existing_quantity: number | null
  existing_source: 'simple' | 'full' | (string & {})
}

export interface RecurringHistoryRule {
  asset_id: string
  direction: 'buy' | 'sell'
  frequency: 'daily' | 'weekly' | 'biweekly' | 'monthly'
  day_of_week?: number
  day_of_month?: number
  start_date: string
  end_date: string
  amount: number
  fee: number
  /** "simple": only amounts, for the annual return. */
  mode: 'full' | 'simple'
}

export interface RecurringHistory {
  summary: {
    total: number
    skipped_count: number
    first_date: string
    last_date: string
    total_amount: number
  }
  items: { tx_date: string; amount: number; price?: number; quantity?: number; fee: number }[]
  /** "no_history": there are no prices in this period. */
  fallback_reason?: 'no_history' | null
  skipped: { tx_date: string }[]
  coverage: { clamped: boolean; net_value_first_date: string }
}

export const createSimpleTransactions = post(
  '/simple-transactions/batch',
  record<SimpleBatchResult>('created', { items: [], skipped: [] }),
  jsonBody<SimpleBatch>(),
)
export const checkSimpleDuplicates = postQuery(
  '/simple-transactions/check-duplicates',
  record<{ items: DuplicateHit[] }>('items', { items: [{ index: 0 }] }),
  jsonBody<{ asset_id: string; items: DuplicateParams[] }>(),
)
export const previewRecurringHistory = postQuery(
  '/simple-transactions/recurring-preview',
  record<RecurringHistory>('summary', {
    items: [],
    skipped: [],
    coverage: { clamped: false, net_value_first_date: '' },
  }),
  jsonBody<RecurringHistoryRule>(),
)
export const updateSimpleTransaction = put(
  '/simple-transactions/:id',
  record<{ duplicate_warning: { direction: string; matched_date: string } | null }>(),
  jsonBody<BackfillItem>(),
)
export const deleteSimpleTransaction = remove('/simple-transactions/:id', noContent)
