import { jsonBody, noContent, post, postQuery, put, record, remove } from './endpoint'

/**
 * A past transaction entered after the fact. With price and quantity it counts like any other; with an amount alone it
 * counts only towards the annualised return. Amounts are in the holding's own currency.
 */
export interface BackfillItem {
  direction: 'buy' | 'sell' | 'dividend'
  /** Of dividends. */
  sub_type?: 'cash' | 'reinvest'
  tx_date: string
  /** Tells which trade of a day came first. */
  tx_time?: string
  amount: number
  price?: number
  quantity?: number
  fee?: number
  /** What a trade or dividend through Hong Kong Connect came to in CNY, where that is known. */
  settled_amount?: number
  remark?: string
  /** Saved although the books hold the same already. */
  allow_duplicate?: boolean
}

/**
 * Hong Kong Connect settles in yuan what is priced in Hong Kong dollars. Since it began a dollar has been worth 0.78 to
 * 0.94 yuan, so an amount tells in which of the two it is.
 */
export const isInYuan = (amount: number, worth: number) => amount > worth * 0.75 && amount < worth * 0.97

export interface SimpleBatch {
  asset_id: string
  portfolio_id?: string
  /** "auto" takes amounts without price and quantity, too. */
  mode: 'full' | 'auto'
  /** Clashing items are left out; otherwise one of them refuses the whole batch. */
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

/** An item of a refused batch that clashes: `index` is its place among those sent. */
export interface BatchConflict {
  index: number
  direction: string
  tx_date: string
}

export interface DuplicateQuestion {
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
  /** "simple" brings cash flows only. */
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
  /** "no_history": there are no prices in this range. */
  fallback_reason?: 'no_history' | null
  skipped: { tx_date: string }[]
  coverage: { clamped: boolean; net_value_first_date: string }
}

export const createSimpleTransactions = post(
  '/simple-transactions/batch',
  record<SimpleBatchResult>('created'),
  jsonBody<SimpleBatch>(),
)
export const checkSimpleDuplicates = postQuery(
  '/simple-transactions/check-duplicates',
  record<{ items: DuplicateHit[] }>('items'),
  jsonBody<{ asset_id: string; items: DuplicateQuestion[] }>(),
)
export const previewRecurringHistory = postQuery(
  '/simple-transactions/recurring-preview',
  record<RecurringHistory>('summary'),
  jsonBody<RecurringHistoryRule>(),
)
export const updateSimpleTransaction = put(
  '/simple-transactions/:id',
  record<{ duplicate_warning: { direction: string; matched_date: string } | null }>(),
  jsonBody<BackfillItem>(),
)
export const deleteSimpleTransaction = remove('/simple-transactions/:id', noContent)
