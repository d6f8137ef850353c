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

/** Home's settings. The backend stores them, and the device has a copy for a fast start. */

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
  /** Whether total assets or net worth is the main figure. */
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

/** If the device's storage is full, home's settings are fetched again at the next start. */
function storeHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  try {
    storage.set(key, value as never, user)
  } catch (error) {
    console.warn('[Home] 保存首页设置到本地失败:', key, error)
  }
}

type Choices = Record<string, unknown>

/** Changes on this device that the backend hasn't stored yet. */
export const unsentHomeSettings = (user: User) => choicesIn(storage.get('home_settings_unsent', user))
const formerHomeSettings = (user: User) => choicesIn(storage.get('home_settings_before', user))
const choicesIn = (stored: unknown): Choices => (isGroup(stored) ? { ...stored } : {})

/** Applies the user's change at once, and marks it for sending. */
export function changeHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  const unsent = unsentHomeSettings(user)
  const before = formerHomeSettings(user)
  if (!(key in unsent)) before[key] = readSetting(key, user) ?? null
  storeHomeSetting(key, value, user)
  storeUnsent({ ...unsent, [key]: value }, before, user)
}

/**
 * Merges this device's changes into the backend's current settings, as other devices may have changed the same list.
 */
export function mergeHomeSettings(unsent: Choices, server: Choices, user: User): Choices {
  const before = formerHomeSettings(user)
  return Object.fromEntries(
    Object.entries(unsent).map(([key, changed]) => [
      key,
      mergeSetting(key, server[key], before[key], changed),
    ]),
  )
}

function mergeSetting(key: string, now: unknown, before: unknown, changed: unknown): unknown {
  if (key === homeSettingKeys.pinnedCharts) {
    const [latest, former, edited] = [now, before, changed].map((pinned) => ({ ids: pinnedIds(pinned) }))
    return toPinnedCharts(mergeEdits(latest!, former!, edited!).ids)
  }
  if (Array.isArray(changed)) return mergeEdits({ list: now }, { list: before }, { list: changed }).list
  if (!isGroup(changed)) return changed
  const atFirst = key === homeSettingKeys.moduleVisibility ? defaultHomeModuleVisibility : {}
  return mergeEdits(isGroup(now) ? now : {}, { ...atFirst, ...(isGroup(before) && before) }, changed)
}
const isGroup = (value: unknown): value is Choices => typeof value === 'object' && value !== null

/**
 * Called when the backend has stored the changes in `chosen`, merged with those of other devices to `stored`. Changes
 * made since then still have to be sent.
 */
export function markHomeSettingsSent(chosen: Choices, stored: Choices, user: User): void {
  const isSent = ([key, value]: [string, unknown]) => JSON.stringify(value) === JSON.stringify(chosen[key])
  const unsent = Object.entries(unsentHomeSettings(user))
  for (const [key] of unsent.filter(isSent)) storeHomeSetting(key as HomeSettingKey, stored[key], user)
  const newer = Object.fromEntries(unsent.filter((choice) => !isSent(choice)))
  if (Object.keys(newer).length) return storeUnsent(newer, { ...formerHomeSettings(user), ...chosen }, user)
  storage.remove('home_settings_unsent', user)
  storage.remove('home_settings_before', user)
}

function storeUnsent(unsent: Choices, before: Choices, user: User): void {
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

/** The ids of the charts on home, in their order. */
export const pinnedIds = (stored: unknown): string[] =>
  (Array.isArray(stored) ? (stored as (PinnedChart | null)[]) : [])
    .filter((one) => one !== null)
    .toSorted((one, other) => (one.sort_order ?? 0) - (other.sort_order ?? 0))
    .map(({ chart_id }) => String(chart_id))

export const toPinnedCharts = (ids: string[]): PinnedChart[] =>
  ids.map((chart_id, sort_order) => ({ chart_id, sort_order }))

/** Updates the device's copy from the backend, except for changes that haven't been sent yet. */
export function applyServerSettings(settings: Record<string, unknown>, user: User): void {
  const fromServer = pickHomeSettings(settings)
  const unsent = unsentHomeSettings(user)
  for (const [field, key] of Object.entries(homeSettingKeys)) {
    const value = fromServer[field as keyof HomeSettings]
    if (value !== null && !(key in unsent)) storeHomeSetting(key, value, user)
  }
}

/** The settings to change if they were stored by a former version. */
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
