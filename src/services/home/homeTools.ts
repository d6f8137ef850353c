import { navigateTo } from '@/platform/pages'
import type { UserProfile } from '@/records/account'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { featureCenterViewModes, type FeatureCenterViewMode } from './homeLayout'
import { request } from '@/utils/request'
import { settingsApi } from '@/utils/settings'
import { storage } from '@/utils/storage'
import { resolveUserId } from '@/utils/swrCache'
import {
  featureCatalogue,
  normalizeRowsPerPage,
  orderVisibleTools,
  toolGroups,
  type FeatureTool,
  type HomeToolsConfig,
} from './toolCatalogue'

/** The tools as one user has them: arranged, hidden by the backend, marked as new, and opened. */

type User = UserProfile | null | undefined

const newForMs = 30 * 86_400_000
const askAgainMs = 30_000

/** Both live as long as the app and are shared by everybody who signs in. */
let hiddenTools = new Set<string>()
let lastAsked = 0

export function readHomeToolsConfig(user: User): HomeToolsConfig | null {
  try {
    const config: unknown = storage.get('home_tools_config', user)
    return config !== null && typeof config === 'object' ? config : null
  } catch (error) {
    console.error('[home-tools] 读取功能中心入口配置失败:', error)
    return null
  }
}

const visibilityKey = (user: User) => `feature_visibility_cache_${resolveUserId(user) || 'anon'}` as const

/** Takes over what the backend hid when it was last asked; false when it never was. */
export function loadFeatureVisibilityCache(user: User): boolean {
  try {
    const hidden: unknown = storage.get(visibilityKey(user))
    if (!Array.isArray(hidden)) return false
    hiddenTools = new Set(hidden)
    return true
  } catch {
    return false
  }
}

/** Asks the backend what it hides from this user; null when nothing was learnt. */
export async function refreshFeatureVisibility(
  user: User,
  { force = false }: { force?: boolean } = {},
): Promise<string[] | null> {
  if (!user || (!force && Date.now() - lastAsked < askAgainMs)) return null
  lastAsked = Date.now()
  try {
    const answer = await request<{ visible?: unknown } | null>({
      url: '/daily-quote/entry',
      hideErrorToast: true,
    })
    if (typeof answer?.visible !== 'boolean') return null
    const hidden = answer.visible ? [] : ['daily_quote']
    remember(user, hidden)
    return hidden
  } catch {
    return null
  }
}

function remember(user: User, hidden: string[]): void {
  hiddenTools = new Set(hidden)
  try {
    storage.set(visibilityKey(user), hidden)
  } catch {
    // The next start asks again.
  }
}

const isOperator = (user: User) => (user ?? useUserStore().userInfo)?.role === 'admin'

export function getVisibleHomeTools(config: HomeToolsConfig | null, user?: User): FeatureTool[] {
  const operator = isOperator(user)
  const offered = featureCatalogue.filter(
    (tool) => (!tool.adminOnly || operator) && !hiddenTools.has(tool.key),
  )
  return orderVisibleTools(config, offered)
}

/** The tools that the user has opened. */
function readSeenTools(user: User): string[] {
  try {
    const seen: unknown = storage.get('home_tools_seen', user)
    return Array.isArray(seen) ? seen.filter((key) => typeof key === 'string') : []
  } catch {
    return []
  }
}

export function markNewTools(tools: FeatureTool[], user: User): FeatureTool[] {
  const seen = readSeenTools(user)
  const isNew = ({ key, since }: FeatureTool) =>
    since !== undefined && !seen.includes(key) && Date.now() - Date.parse(since) <= newForMs
  return tools.map((tool) => ({ ...tool, isNew: isNew(tool) }))
}

export function hasNewTools(tools: FeatureTool[]): boolean {
  return tools.some((tool) => tool.isNew)
}

/** The one way a tool is opened. */
export function openHomeTool(tool: FeatureTool | undefined, { from = '' }: { from?: string } = {}): void {
  if (!tool?.url || (tool.adminOnly && !isOperator(undefined))) return
  const user = useUserStore()
  if (!user.isLoggedIn) return go('/pages/login/login')
  rememberSeen(tool.key, user.userInfo)
  analytics.track('home_tool_click', { tool_key: tool.key, from, is_new: tool.isNew ?? false })
  go(tool.url)
}

function rememberSeen(key: string, user: User): void {
  try {
    const seen = readSeenTools(user)
    if (!seen.includes(key)) storage.set('home_tools_seen', [...seen, key], user)
  } catch (error) {
    console.warn('[home-tools] 记录已见工具失败:', error)
  }
}

export function openFeatureCenter(from = ''): void {
  analytics.track('feature_center_enter', { from })
  go('/subpages/common/feature-center/feature-center')
}

function go(url: string): void {
  navigateTo(url).catch((error) => console.warn('[home-tools] 页面跳转失败:', error))
}

/** By what the tools are for; a group without tools is left out. */
export function groupFeatureTools(tools: FeatureTool[]) {
  const known = toolGroups.map((group) => group.key)
  const groupOf = (tool: FeatureTool) => (known.includes(tool.group) ? tool.group : 'other')
  return toolGroups
    .map((group) => ({ ...group, tools: tools.filter((tool) => groupOf(tool) === group.key) }))
    .filter((group) => group.tools.length > 0)
}

export function readFeatureCenterViewMode(user: User): FeatureCenterViewMode {
  const stored = storage.get('feature_center_view_mode', user)
  return featureCenterViewModes.find((mode) => mode === stored) ?? 'list'
}

export function saveFeatureCenterViewMode(user: User, mode: FeatureCenterViewMode): void {
  try {
    storage.set('feature_center_view_mode', mode, user)
  } catch (error) {
    console.warn('[home-tools] 保存视图偏好失败:', error)
  }
}

/** Keeps which tools lead the home card; false when the server didn't take it. */
export function saveHomeToolsVisible(
  visible: unknown,
  config: HomeToolsConfig | null,
  user: User,
): Promise<boolean> {
  const lead = Array.isArray(visible) ? (visible as string[]) : []
  const order = config?.order?.length ? config.order : [...lead]
  return saveConfig({ ...config, visible: lead, order }, user, '写入首页显示配置到本地缓存失败')
}

export function saveHomeToolsRows(
  rows: unknown,
  config: HomeToolsConfig | null,
  user: User,
): Promise<boolean> {
  const rowsPerPage = normalizeRowsPerPage(rows)
  return saveConfig({ ...config, rowsPerPage }, user, '写入每页行数到本地缓存失败')
}

async function saveConfig(config: HomeToolsConfig, user: User, failure: string): Promise<boolean> {
  try {
    storage.set('home_tools_config', config, user)
  } catch (error) {
    console.error(`[home-tools] ${failure}:`, error)
  }
  return settingsApi.set('home_tools_config', config)
}
