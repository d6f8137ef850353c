import { mergeEdits } from '@/utils/mergeEdits'
import { storage, type User } from '@/utils/storage'
import {
  currentHomeLayoutVersion,
  defaultHomeModuleVisibility,
  homeSettingKeys,
  insertMissingHomeModules,
  isHomeLayoutCurrent,
  migrateHomeLayoutVersion,
  migrateLegacyAnalysisModule,
  normalizeAssetCardSkin,
  pickHomeSettings,
  type AssetCardSkin,
  type HomeSettings,
} from './homeLayout'
import { readWealthKind, type WealthKind } from './wealthKinds'

/** How a user arranged the home tab: kept by the server, with a copy on the device that is read on every show. */

export type HomeSettingKey = (typeof homeSettingKeys)[keyof typeof homeSettingKeys]

export interface HomeLayout {
  order: string[]
  visibility: Record<string, boolean>
}

export interface HomeCardSettings {
  currencySummary: boolean
  netWorth: boolean
  cardSettingsBtn: boolean
  depositInterest: boolean
  cashAccount: boolean
  /** Which figure leads. */
  assetDisplayMode: WealthKind
  assetCardSkin: AssetCardSkin
}

export function readHomeSettings(user: User): HomeSettings {
  const keys = Object.values(homeSettingKeys)
  return pickHomeSettings(Object.fromEntries(keys.map((key) => [key, readSetting(key, user)])))
}

function readSetting(key: HomeSettingKey, user: User): unknown {
  const value: unknown = storage.get(key, user)
  return value === '' ? null : value
}

/** A device that can't keep it asks the server again next time. */
function keepHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  try {
    storage.set(key, value as never, user)
  } catch (error) {
    console.warn('[Home] 保存首页设置到本地失败:', key, error)
  }
}

type Choices = Record<string, unknown>

/** What this device changed and the server hasn't taken yet. */
export const unsentHomeSettings = (user: User) => choicesIn(storage.get('home_settings_unsent', user))
const formerHomeSettings = (user: User) => choicesIn(storage.get('home_settings_before', user))
const choicesIn = (kept: unknown): Choices => (isGroup(kept) ? { ...kept } : {})

/** The user's choice: in force at once, and to be sent. */
export function changeHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  const unsent = unsentHomeSettings(user)
  const before = formerHomeSettings(user)
  if (!(key in unsent)) before[key] = readSetting(key, user) ?? null
  keepHomeSetting(key, value, user)
  keepUnsent({ ...unsent, [key]: value }, before, user)
}

/** What this device changed, done to what the server has by now: other devices have put something into a list, too. */
export function settleHomeSettings(unsent: Choices, server: Choices, user: User): Choices {
  const before = formerHomeSettings(user)
  return Object.fromEntries(
    Object.entries(unsent).map(([key, mine]) => [key, settle(key, server[key], before[key], mine)]),
  )
}

function settle(key: string, now: unknown, before: unknown, mine: unknown): unknown {
  if (key === homeSettingKeys.pinnedCharts) {
    const [latest, former, wanted] = [now, before, mine].map((pinned) => ({ ids: pinnedIds(pinned) }))
    return asPinned(mergeEdits(latest!, former!, wanted!).ids)
  }
  if (Array.isArray(mine)) return mergeEdits({ list: now }, { list: before }, { list: mine }).list
  if (!isGroup(mine)) return mine
  const atFirst = key === homeSettingKeys.moduleVisibility ? defaultHomeModuleVisibility : {}
  return mergeEdits(isGroup(now) ? now : {}, { ...atFirst, ...(isGroup(before) && before) }, mine)
}
const isGroup = (value: unknown): value is Choices => typeof value === 'object' && value !== null

/** The server has what was chosen, as `stored`; what was chosen since is still to be sent. */
export function markHomeSettingsSent(chosen: Choices, stored: Choices, user: User): void {
  const isSent = ([key, value]: [string, unknown]) => JSON.stringify(value) === JSON.stringify(chosen[key])
  const unsent = Object.entries(unsentHomeSettings(user))
  for (const [key] of unsent.filter(isSent)) keepHomeSetting(key as HomeSettingKey, stored[key], user)
  const newer = Object.fromEntries(unsent.filter((choice) => !isSent(choice)))
  if (Object.keys(newer).length) return keepUnsent(newer, { ...formerHomeSettings(user), ...chosen }, user)
  storage.remove('home_settings_unsent', user)
  storage.remove('home_settings_before', user)
}

function keepUnsent(unsent: Choices, before: Choices, user: User): void {
  try {
    storage.set('home_settings_unsent', unsent, user)
    storage.set('home_settings_before', before, user)
  } catch (error) {
    console.warn('[Home] 保存首页设置到本地失败:', error)
  }
}

export interface PinnedChart {
  chart_id: string | number
  sort_order?: number
}

/** The charts on the home tab in their order, from what was stored. */
export const pinnedIds = (stored: unknown): string[] =>
  (Array.isArray(stored) ? (stored as (PinnedChart | null)[]) : [])
    .filter((one) => one !== null)
    .toSorted((one, other) => (one.sort_order ?? 0) - (other.sort_order ?? 0))
    .map(({ chart_id }) => String(chart_id))

export const asPinned = (ids: string[]): PinnedChart[] =>
  ids.map((chart_id, sort_order) => ({ chart_id, sort_order }))

/** The device's copy takes over what the server knows, but for what is still to be sent. */
export function takeServerSettings(answer: Record<string, unknown>, user: User): void {
  const fromServer = pickHomeSettings(answer)
  const unsent = unsentHomeSettings(user)
  for (const [field, key] of Object.entries(homeSettingKeys)) {
    const value = fromServer[field as keyof HomeSettings]
    if (value !== null && !(key in unsent)) keepHomeSetting(key, value, user)
  }
}

/** What must change in an arrangement that an older version of the app has stored. */
export function upgradeHomeSettings(stored: HomeSettings): Partial<Record<HomeSettingKey, unknown>> {
  if (stored.moduleOrder === null) return {}
  const { order, visibility, migrated } = readLayout(stored)
  const newOrder = migrateHomeLayoutVersion(insertMissingHomeModules(order), stored.layoutVersion)
  const isMoved = migrated || newOrder.join() !== order.join()
  return {
    ...(isMoved && { home_module_order: newOrder }),
    ...(migrated && { home_module_visibility: visibility }),
    ...(!isHomeLayoutCurrent(stored.layoutVersion) && {
      home_module_layout_version: currentHomeLayoutVersion,
    }),
  }
}

export function readLayout(settings: HomeSettings): HomeLayout & { migrated: boolean } {
  const order =
    Array.isArray(settings.moduleOrder) && settings.moduleOrder.length ? settings.moduleOrder : null
  return migrateLegacyAnalysisModule(
    order,
    settings.moduleVisibility,
    settings.legacySubOrder,
    settings.legacySubVisibility,
  )
}

export function readCardSettings(settings: HomeSettings): HomeCardSettings {
  return {
    currencySummary: settings.currencySummary !== false,
    netWorth: settings.netWorth !== false,
    cardSettingsBtn: settings.cardSettingsBtn !== false,
    depositInterest: settings.depositInterest !== false,
    cashAccount: settings.cashAccount !== false,
    assetDisplayMode: readWealthKind(settings.assetDisplayMode),
    assetCardSkin: normalizeAssetCardSkin(settings.assetCardSkin),
  }
}
