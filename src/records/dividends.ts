import { get, record } from './endpoint'

/** One dividend of one instrument, for all portfolios that hold it. */
export interface DividendEvent {
  asset_id: string
  asset_name: string
  asset_code: string
  asset_type?: string | null
  ex_date: string
  record_date: string
  pay_date: string
  /** Per unit, in the instrument's own currency. */
  cash_div_tax: number
  quantity: number
  /** In CNY; `display_amount` in the user's currency. */
  amount: number
  display_amount: number
  /** Of the instrument. */
  original_currency: string
  earned?: number | null
  /** Announced, received and not recorded yet, or recorded. */
  status: 'upcoming' | 'unrecorded' | 'recent' | (string & {})
  sub_holdings: DividendShare[]
}

/** The part of a dividend that one portfolio gets. */
export interface DividendShare {
  asset_id: string
  portfolio_name: string
  quantity: number
  earned: number
  display_earned: number
  /** In the currency in which the holding is settled: what its record says. */
  settled_earned: number
  has_recorded: boolean
}

export interface DividendBrief {
  has_data: boolean
  events: DividendEvent[]
  unrecorded: DividendEvent[]
  unrecorded_count: number
  upcoming: DividendEvent[]
  recent: DividendEvent[]
  display_currency: string
}

export const getDividendBrief = get('/analysis/dividends/brief', record<DividendBrief>('events'))
