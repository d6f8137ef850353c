import { get, jsonBody, list, noContent, post, put, record, remove } from './endpoint'

/** The value of an asset without a market price on one day, as estimated by its owner. */
export interface ValuationRecord {
  id: string
  valued_on: string
  value: number
  remark: string | null
  /** The change since the previous record; null for the first one. */
  change: number | null
  change_pct: number | null
}

/** An asset that its owner values, e.g. a home, a car or a collection. */
export interface ValuationAsset {
  id: string
  name: string
  currency: string
  current_value: number
  /** The date of the latest record; null if all were deleted. */
  valued_on: string | null
  counts_in_total: boolean
  change: number | null
  change_pct: number | null
  remark: string | null
}

/** `records` is sorted newest first. */
export type ValuedAsset = ValuationAsset & { records: ValuationRecord[] }

export interface ValuationSummary {
  display_currency: string
  total_display: number
  asset_count: number
  counted_count: number
  latest_valued_on: string | null
}

export interface ValuationDetails {
  name: string
  counts_in_total: boolean
  remark: string | null
}

/** Without a date, the value applies to today. A second value for the same day replaces the first. */
export interface NewValue {
  value: number
  valued_on?: string
  remark?: string
}

export type NewValuation = ValuationDetails & Omit<NewValue, 'remark'> & { currency: string }

export const getValuations = get('/valuation/assets', list<ValuationAsset>('list'))
export const getValuationSummary = get(
  '/valuation/summary',
  record<ValuationSummary>('asset_count', {
    display_currency: 'CNY',
    total_display: 0,
    asset_count: 0,
    counted_count: 0,
    latest_valued_on: null,
  }),
)
export const getValuation = get(
  '/valuation/assets/:id',
  record<ValuedAsset>('id', { counts_in_total: false, change: null, records: [] }),
)
export const createValuation = post(
  '/valuation/assets',
  record<ValuationAsset>('id'),
  jsonBody<NewValuation>(),
)
export const updateValuation = put('/valuation/assets/:id', noContent, jsonBody<ValuationDetails>())
export const deleteValuation = remove('/valuation/assets/:id', noContent)
const withRecords = record<ValuedAsset>('records', { records: [] })
export const addValuationRecord = post('/valuation/assets/:id/records', withRecords, jsonBody<NewValue>())
export const deleteValuationRecord = remove('/valuation/records/:id', withRecords)
