import { postQuestion, record, sends } from './endpoint'

/** What the books hold already, as a hint beside a row that may be the same. */
export interface DuplicateHint {
  date: string
  direction: string
  sub_type?: string | null
  amount?: number | null
  price?: number | null
  quantity?: number | null
  fee?: number | null
}

/** A trade as it was read from a picture or a table; what couldn't be read is missing. */
interface ReadTrade {
  row_index: number
  trade_date: string
  direction: 'buy' | 'sell' | 'dividend' | ''
  sub_type?: 'cash' | 'reinvest' | null | ''
  amount?: number | null
  price?: number | null
  quantity?: number | null
  fee?: number | null
  state: 'ready' | 'need_manual' | 'invalid'
  /** Set when the books may hold it already. */
  duplicate_level?: string | null
  duplicate_hint_date?: string | null
  duplicate_hint?: DuplicateHint | null
}

export interface TradeParseItem extends ReadTrade {
  raw_date?: string
  raw_direction?: string
  /** Set when it may belong to another asset. */
  asset_match_warning?: string | null
}

export interface TradeParseResult {
  items: TradeParseItem[]
  message?: string
  ignored_assets?: { name: string; count?: number }[]
  rows_seen?: number
}

export interface StatementParseRow extends ReadTrade {
  asset_id: string
  asset_name: string
  portfolio_id: string
  remark?: string
  error?: string
  is_probably_money_fund_income?: boolean
}

export interface StatementParseResult {
  success: boolean
  message?: string
  rows: StatementParseRow[]
  stats?: { rows_seen?: number; ignored_non_trade?: number; money_fund_income_count?: number }
  format_detected?: string
  unmatched_codes?: { code?: string; count: number }[]
  summary_check?: { declared: boolean; consistent?: boolean; mismatch?: string[] }
}

interface Wanted {
  asset_id: string
}

export const parseTradePictures = postQuestion(
  '/imports/vision/trade-parse',
  record<TradeParseResult>('items'),
  sends<{ image_keys: string[]; asset_id: string; supports_reinvest: true }>(),
)
export const getStatementPrompt = postQuestion(
  '/imports/statement/prompt',
  record<{ prompt?: string; from_config?: boolean }>('from_config'),
  sends<{ assets: Wanted[] }>(),
)
export const parseStatement = postQuestion(
  '/imports/statement/parse',
  record<StatementParseResult>('success'),
  sends<{ text: string; assets: Wanted[]; format: 'auto' }>(),
)
