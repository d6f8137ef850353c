import { get, jsonBody, list, post, postQuery, queryParams, record } from './endpoint'

/** An existing entry that may be the same as an imported row. */
export interface DuplicateHint {
  date: string
  direction: string
  sub_type?: string | null
  amount?: number | null
  price?: number | null
  quantity?: number | null
  fee?: number | null
}

/** A trade read from a picture or a table. Fields that couldn't be read are missing. */
interface ReadTrade {
  row_index: number
  trade_date: string
  /** The time of the trade, if the picture or table contains it. */
  trade_time?: string
  direction: 'buy' | 'sell' | 'dividend' | ''
  sub_type?: 'cash' | 'reinvest' | null | ''
  amount?: number | null
  price?: number | null
  quantity?: number | null
  fee?: number | null
  state: 'ready' | 'need_manual' | 'invalid'
  /** Set if the trade is possibly a duplicate of a recorded one or of an earlier row. */
  duplicate_level?: string | null
  duplicate_hint_date?: string | null
  duplicate_hint?: DuplicateHint | null
  /** Not a duplicate of an equal trade on the same day, as its time differs. */
  is_separate?: boolean
}

export interface TradeParseItem extends ReadTrade {
  raw_date?: string
  raw_direction?: string
  /** Set if the trade possibly belongs to another asset. */
  asset_match_warning?: string | null
}

export interface TradeParseResult {
  items: TradeParseItem[]
  message?: string
  ignored_assets: { name: string; count?: number }[]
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
  unmatched_codes: { code?: string; count: number }[]
  summary_check?: { declared: boolean; consistent?: boolean; mismatch?: string[] }
}

interface AssetReference {
  asset_id: string
}

export const parseTradePictures = postQuery(
  '/imports/vision/trade-parse',
  record<TradeParseResult>('items', { items: [], ignored_assets: [] }),
  jsonBody<{ image_keys: string[]; asset_id: string; supports_reinvest: true }>(),
)
export const getStatementPrompt = postQuery(
  '/imports/statement/prompt',
  record<{ prompt?: string; from_config?: boolean }>('from_config', { from_config: false }),
  jsonBody<{ assets: AssetReference[] }>(),
)
export const parseStatement = postQuery(
  '/imports/statement/parse',
  record<StatementParseResult>('success', { rows: [], unmatched_codes: [] }),
  jsonBody<{ text: string; assets: AssetReference[]; format: 'auto' }>(),
)

export interface EAccountHolding {
  row_index: number
  code: string
  name: string
  match_status: 'matched' | 'auto_created' | 'failed' | (string & {})
  fail_reason?: string
  system_asset_id?: string | null
  is_money_fund?: boolean
  sales_org?: string
  trade_account?: string
  shares: number | null
  /** The day of `shares` according to the file. It may be earlier than the import. */
  held_on?: string
  nav: number | null
  nav_date?: string | null
  amount: number | null
  currency?: string
  duplicate_status?: string
  duplicate_asset_id?: string | null
  duplicate_portfolio_id?: string | null
}

export interface EAccountParseResult {
  import_record_id: string
  duplicate_hint?: {
    is_duplicate_file: boolean
    previous_record: { imported_at?: string; create_time?: string } | null
  }
  summary: {
    total: number
    matched: number
    auto_created: number
    failed: number
    duplicates_in_user_assets: number
  }
  sales_orgs?: string[]
  items: EAccountHolding[]
}

/** A row that the user confirmed. */
export interface ConfirmedHolding extends EAccountHolding {
  selected: true
  portfolio_id: string
  /** "create" adds a second holding of the same asset. */
  duplicate_action: 'skip' | 'create'
}

/** A holding read from a picture. Any field may be missing, and numbers may be texts. */
export interface VisionHolding {
  row_index: number
  name?: string | null
  code?: string | null
  /** Why no asset was found, e.g. "name_ambiguous" if several match. */
  reason?: string | null
  system_asset_id?: string | null
  system_asset_name?: string | null
  system_asset_code?: string | null
  asset_type?: string | null
  is_exchange_traded?: boolean
  is_dual_form?: boolean
  currency?: string | null
  quantity?: number | string | null
  cost_price?: number | string | null
  market_value?: number | string | null
  nav?: number | string | null
  nav_date?: string | null
  amount?: number | string | null
  derived_nav?: number | string | null
  quantity_derived?: boolean
  holding_pnl?: number | string | null
  cumulative_pnl?: number | string | null
  match_status?: string
  row_state?: string
  confidence?: string
  duplicate_portfolio_id?: string | null
  duplicate_status?: string | null
  duplicate_asset_id?: string | null
}

export interface VisionParseResult {
  import_record_id: string
  vision_log_id?: string
  summary?: {
    matched?: number
    unmatched?: number
    incomplete?: number
    attempts?: number
    used_model?: string
    duration_ms?: number
    degraded_to_free_model?: boolean
  }
  items: VisionHolding[]
}

/** A row from a picture that the user confirmed. */
export interface ConfirmedVisionHolding extends ConfirmedHolding {
  /** The name in the picture, if it differs from the catalogue's. */
  alias: string | null
  cost_price: number | null
  holding_pnl: number | null
  cumulative_pnl: number | null
  asset_type: string | null
  is_exchange_traded: boolean
}

export interface ImportConfirmResult {
  imported_count: number
  skipped_count: number
  failed_count: number
  /** The result of each row; missing in older backends. */
  results?: { row_index: number; success?: boolean; error?: string }[]
}

/** The numbers of rows in an import, by result. */
export interface ImportCounts {
  total_count: number
  imported_count: number
  skipped_count: number
  failed_count: number
}
export const noCounts: ImportCounts = { total_count: 0, imported_count: 0, skipped_count: 0, failed_count: 0 }

/** An import in the history. Times are in China's time zone. */
export interface ImportRecord extends ImportCounts {
  id: string
  source: 'e_account' | 'vision_screenshot' | (string & {})
  status: 'parsing' | 'completed' | 'failed' | 'abandoned' | (string & {})
  create_time: string
  completed_at?: string | null
  file_name?: string | null
  failed_codes?: { code: string; name?: string; reason?: string }[]
  auto_created_codes?: string[]
}

export interface ExportRequest {
  email: string
  include_holdings: boolean
  include_transactions: boolean
  include_net_worth: boolean
  start_date?: string
  end_date?: string
}

/** An exported file. Its owner can open it for 24 hours. */
export interface ExportFile {
  id: string
  name: string
  size: number
  expires_at: string
}

/** Without a file, the export is sent by mail. */
interface ExportResponse {
  file?: ExportFile | null
}

export const parseEAccountFile = post(
  '/imports/e_account/parse-base64',
  record<EAccountParseResult>('summary', {
    summary: { total: 0, matched: 0, auto_created: 0, failed: 0, duplicates_in_user_assets: 0 },
    items: [{ row_index: 0 }],
  }),
  jsonBody<{
    file_base64: string
    file_name: string
    portfolio_id: string | null
    client_attempt_id: string | null
  }>(),
)
export const confirmEAccountImport = post(
  '/imports/e_account/confirm',
  record<ImportConfirmResult>('imported_count'),
  jsonBody<{ import_record_id: string; items: ConfirmedHolding[] }>(),
)
export const parseHoldingPictures = post(
  '/imports/vision/parse',
  record<VisionParseResult>('items', { items: [{ row_index: 0 }] }),
  jsonBody<{ image_keys: string[]; portfolio_id: string | null; client_attempt_id: string }>(),
)
export const confirmVisionImport = post(
  '/imports/vision/confirm',
  record<ImportConfirmResult>('imported_count'),
  jsonBody<{ import_record_id: string; vision_log_id: string; items: ConfirmedVisionHolding[] }>(),
)
export const getVisionAssetPrice = get(
  '/imports/vision/asset-price',
  record<{ price?: number | string | null; price_date?: string | null }>(),
  queryParams<{ system_asset_id: string }>(),
)
export const getImportRecords = get('/imports/records', list<ImportRecord>('items', [noCounts]))
export const getImportRecord = get('/imports/records/:id', record<ImportRecord>('id', noCounts))
export const exportData = post('/export/data', record<ExportResponse>(), jsonBody<ExportRequest>())
export const getExportFile = get('/export/files/:id', record<ExportFile>('expires_at'))
export const getExportDownload = get('/export/files/:id/download', record<{ url?: string }>())
