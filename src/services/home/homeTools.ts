import type { UserProfile } from '@/api/account'
import { navigateTo } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { serviceNow } from '@/utils/serviceDay'
import { storage } from '@/utils/storage'
import { featureCenterViewModes, type FeatureCenterViewMode } from './homeLayout'
import {
  featureCatalogue,
  orderVisibleTools,
  toolGroups,
  type FeatureTool,
  type HomeToolsConfig,
} from './toolCatalogue'

/** The tools of one user: their order, which are hidden, new or already opened. */

type User = UserProfile | null | undefined

const newForMs = 30 * 86_400_000

export const toHomeToolsConfig = (value: unknown): HomeToolsConfig | null =>
  value !== null && typeof value === 'object' ? value : null

const isOperator = (user: User) => (user ?? useUserStore().userInfo)?.role === 'admin'

export function getVisibleHomeTools(
  config: HomeToolsConfig | null,
  user: User,
  hidden: string[] = [],
): FeatureTool[] {
  const operator = isOperator(user)
  const offered = featureCatalogue.filter(
    (tool) => (!tool.adminOnly || operator) && !hidden.includes(tool.key),
  )
  return orderVisibleTools(config, offered)
}

/** The tools that the user has opened before. */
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
    since !== undefined && !seen.includes(key) && serviceNow() - Date.parse(since) <= newForMs
  return tools.map((tool) => ({ ...tool, isNew: isNew(tool) }))
}

export function hasNewTools(tools: FeatureTool[]): boolean {
  return tools.some((tool) => tool.isNew)
}

export function openHomeTool(tool: FeatureTool | undefined, { from = '' }: { from?: string } = {}): void {
  if (!tool?.url || (tool.adminOnly && !isOperator(undefined))) return
  const user = useUserStore()
  if (!user.isLoggedIn) return openPage('/pages/login/login')
  rememberSeen(tool.key, user.userInfo)
  analytics.track('home_tool_click', { tool_key: tool.key, from, is_new: tool.isNew ?? false })
  openPage(tool.url)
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
  openPage('/subpages/common/feature-center/feature-center')
}

function openPage(url: string): void {
  void navigateTo(url)
}

export function groupFeatureTools(tools: FeatureTool[]) {
  const groupKeys = toolGroups.map((group) => group.key)
  const groupOf = (tool: FeatureTool) => (groupKeys.includes(tool.group) ? tool.group : 'other')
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
