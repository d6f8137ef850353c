import type { UserProfile } from '@/api/account'
import type { IndustryStandard } from '@/api/allocation'
import type { ProfitMetric } from '@/api/profit'
import { readItem, removeItem, storageKeys, writeItem } from '@/platform/storage'

/** The owner of stored data: a profile, or only the id. */
export type User = { id?: unknown; user_id?: unknown } | string | null | undefined

/** All data that the app stores on the device, by key. */
export interface StorageTable {
  // Data of the signed-in user
  auth_token: string
  user_info: UserProfile

  // Settings of the device, kept at sign-out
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
  /** The tab that the analysis page opens next. */
  analysis_pending_tab: string
  analysis_active_tab: string
  analysis_tab_order: string[]
  dividend_scroll_to_unrecorded: boolean
  /** The allocation plan that was shown last. */
  rebalance_last_plan_id: string
  rebalance_sort_mode: string
  /** The expanded categories of each plan. */
  [expanded: `rebalance_expanded_${string}`]: string[]
  /** The transactions read from an account statement, passed to the page that shows them. */
  statement_preview_payload: object
  vision_examples_manifest_v1: { at: number; items: object[] }
  home_recommend_cache: { articles: object[]; ts: number }
  /** The row height of a holding's transactions. "auto" depends on their number. */
  tx_list_density: 'auto' | 'standard' | 'compact'
  /** How transactions are marked in an asset's charts. */
  chart_display_prefs: object
  asset_detail_show_cost_line: boolean
  /** Additional lines in the market value chart, by asset. */
  asset_market_value_line_prefs: Record<string, { cost?: boolean; invest?: boolean }>
  /** Each user's view settings for today's quotes. */
  [choice: `daily_quote_${string}_${string}`]: string
  time_range_memory: Partial<Record<string, string>>
  /** Whether the index chart shows costs and transactions, and how its assets are sorted. */
  index_cost_show_cost_line: boolean
  index_cost_show_mark_point: boolean
  index_cost_sort_mode: string
  home_trend_time_range: string
  profit_trend_metric: ProfitMetric
  home_trend_chart_line_config: object
  home_ring_chart_label_config: object
  analytics_session_id: string
  analytics_event_queue: unknown[]
  analytics_user_id: string
  'quorvane:version:last_dismissed_build': number
  'quorvane:version:last_seen_release_build': number
  'quorvane:version:latest_version_info': object
  /** The app version to be edited, passed to the operators' form. */
  'quorvane:admin:edit_version_data': object

  // Data of one user: pass the user to `storage.get` and `set`, too
  /** The last settings for generating past trades. */
  'quorvane:recurring_gen:last_config': object
  app_pnl_color_scheme: string
  /** The chart category that was shown last. */
  charts_category: string
  industry_standard: IndustryStandard
  home_tools_config: object
  /** Changes to home's settings that the backend hasn't saved yet. */
  home_settings_unsent: Record<string, unknown>
  /** The previous values of these unsaved settings. */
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
  /** Past trades that were typed but not saved yet, by asset. */
  [draft: `backfill_draft_${string}`]: { rows: object[]; batches: object[] }
}

/** The user's id; "" if it isn't a text. */
export function resolveUserId(user: User): string {
  const id = typeof user === 'object' && user !== null ? user.id || user.user_id : user
  return typeof id === 'string' ? id.trim() : ''
}

/** The storage key for one user's data; the plain key without a user. */
export function userScopedKey(key: string, user: User): string {
  const id = resolveUserId(user)
  return id ? `${key}::${id}` : key
}

/** Whether a key holds a copy of data that the backend has, too. */
export const isCacheKey = (key: string) => key.includes('_cache')

/** Typed access to the device's storage. Pass the user for data that belongs to one user. */
export const storage = {
  get<Key extends keyof StorageTable>(key: Key, user?: User): StorageTable[Key] | undefined {
    return readItem(userScopedKey(key, user)) as StorageTable[Key] | undefined
  },
  /** If the storage is full, deletes cached responses and tries again. Throws if that doesn't help. */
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
  /** Like `set`, but doesn't throw: if the storage is full, the value is lost at the next start. */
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
