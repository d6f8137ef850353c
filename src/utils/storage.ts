import type { UserProfile } from '@/api/account'
import type { IndustryStandard } from '@/api/allocation'
import type { ProfitMetric } from '@/api/profit'
import { readItem, removeItem, storageKeys, writeItem } from '@/platform/storage'

/** Whom data belongs to: a profile, or the id alone. */
export type User = { id?: unknown; user_id?: unknown } | string | null | undefined

/** Everything that the app keeps on the device, with its form. */
export interface StorageTable {
  // Of the signed-in user
  auth_token: string
  user_info: UserProfile

  // Of the device: they outlive a sign-out
  app_theme: string
  install_id: string
  analysis_data_dirty_at: number
  hide_assets: boolean
  user_hide_name: boolean
  display_main_currency: string
  display_fx_pnl: boolean
  /** Which profit rows cards show: those with data, all, or none of the optional ones. */
  profit_display_density: 'smart' | 'full' | 'minimal'
  show_system_tags_on_card: boolean
  show_xirr_unavailable: boolean
  auto_collapse_cleared_portfolios: boolean
  single_portfolio_mode: boolean
  auto_collapse_settled_portfolios: boolean
  us_asset_display_name_enabled: boolean
  add_asset_cost_pnl_enabled: boolean
  add_asset_cum_pnl_enabled: boolean
  add_asset_xirr_pnl_enabled: boolean
  userSettings: { hideAmountByDefault?: boolean }
  single_portfolio_mode_hint_shown: boolean
  single_portfolio_mode_tip_ignored: boolean
  recent_portfolio_colors: string[]
  recent_tag_colors: string[]
  recent_category_colors: string[]
  price_anchor_notify_default: boolean
  /** The view on which the analysis tab opens next. */
  analysis_pending_tab: string
  analysis_active_tab: string
  analysis_tab_order: string[]
  dividend_scroll_to_unrecorded: boolean
  /** The allocation plan that was on screen last. */
  rebalance_last_plan_id: string
  rebalance_sort_mode: string
  /** By plan: the categories that stand open. */
  [expanded: `rebalance_expanded_${string}`]: string[]
  /** What was read of a statement, on its way to the page that shows it. */
  statement_preview_payload: object
  vision_examples_manifest_v1: { at: number; items: object[] }
  home_recommend_cache: { articles: object[]; ts: number }
  /** How close the transactions of a holding stand; chosen by their number until the user does. */
  tx_list_density: 'auto' | 'standard' | 'compact'
  /** The marks of transactions on an asset's charts. */
  chart_display_prefs: object
  asset_detail_show_cost_line: boolean
  /** By asset: the lines beside its market value. */
  asset_market_value_line_prefs: Record<string, { cost?: boolean; invest?: boolean }>
  /** How each user looks at today's quotes. */
  [choice: `daily_quote_${string}_${string}`]: string
  time_range_memory: Partial<Record<string, string>>
  /** What is drawn beside the levels of an index, and how its assets are sorted. */
  index_cost_show_cost_line: boolean
  index_cost_show_mark_point: boolean
  index_cost_sort_mode: string
  home_trend_time_range: string
  profit_trend_metric: ProfitMetric
  industry_standard: IndustryStandard
  home_trend_chart_line_config: object
  home_ring_chart_label_config: object
  analytics_session_id: string
  analytics_event_queue: unknown[]
  analytics_user_id: string
  'quorvane:version:last_dismissed_build': number
  'quorvane:version:last_seen_release_build': number
  'quorvane:version:latest_version_info': object
  /** The version that the console's form is to change. */
  'quorvane:admin:edit_version_data': object

  // Of one user each: pass the user
  /** The amount of the last rule, among others. */
  'quorvane:recurring_gen:last_config': object
  app_pnl_color_scheme: string
  /** Whose charts are on screen. */
  charts_category: string
  home_tools_config: object
  /** Changed on this device, but not taken by the server yet. */
  home_settings_unsent: Record<string, unknown>
  /** What these were before. */
  home_settings_before: Record<string, unknown>
  home_module_order: string[]
  home_module_visibility: Record<string, boolean>
  home_module_layout_version: number
  home_pinned_charts: object[]
  home_analysis_sub_order: string[]
  home_analysis_sub_visibility: Record<string, boolean>
  home_show_currency_summary: boolean
  home_show_net_worth: boolean
  home_show_card_settings: boolean
  home_show_deposit_interest: boolean
  home_show_cash_account: boolean
  home_asset_display_mode: string
  home_asset_card_skin: string
  feature_center_view_mode: string
  home_tools_seen: string[]
  [result: `import_result_v1:${string}`]: object
  [draft: `vision_import_draft_${string}`]: object
  /** By asset: rows of its past that were typed and not saved yet. */
  [draft: `backfill_draft_${string}`]: { rows: object[]; batches: object[] }
}

/** The user's id; an id that isn't text counts as no user. */
export function resolveUserId(user: User): string {
  const id = typeof user === 'object' && user !== null ? user.id || user.user_id : user
  return typeof id === 'string' ? id.trim() : ''
}

/** The key under which data of one user is kept; the bare key without a user. */
export function userScopedKey(key: string, user: User): string {
  const id = resolveUserId(user)
  return id ? `${key}::${id}` : key
}

/** The server has what these keep. */
export const isCacheKey = (key: string) => key.includes('_cache')

/** Typed access to the device's storage; data of one user is read and written with that user. */
export const storage = {
  get<Key extends keyof StorageTable>(key: Key, user?: User): StorageTable[Key] | undefined {
    return readItem(userScopedKey(key, user)) as StorageTable[Key] | undefined
  },
  /** Copies of answers make room for it; throws when the device refuses all the same. */
  set<Key extends keyof StorageTable>(key: Key, value: StorageTable[Key], user?: User): void {
    const name = userScopedKey(key, user)
    try {
      writeItem(name, value)
    } catch {
      storageKeys().filter(isCacheKey).forEach(removeItem)
      try {
        writeItem(name, value)
      } catch (cause) {
        throw new Error('手机存储空间不足，请清理后重试', { cause })
      }
    }
  },
  /** For a choice that is in force already: without room it lasts until the next start. */
  keep<Key extends keyof StorageTable>(key: Key, value: StorageTable[Key], user?: User): void {
    try {
      storage.set(key, value, user)
    } catch (error) {
      console.warn('[storage] 本地保存失败:', key, error)
    }
  },
  remove(key: keyof StorageTable, user?: User): void {
    removeItem(userScopedKey(key, user))
  },
}
