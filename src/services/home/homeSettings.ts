import {
  currentHomeLayoutVersion,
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
import { storage, type User } from '@/utils/storage'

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
  /** Which figure leads: total assets or net worth. */
  assetDisplayMode: 'total' | 'net'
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

/** What this device changed and the server hasn't taken yet. */
export function unsentHomeSettings(user: User): Record<string, unknown> {
  const unsent: unknown = storage.get('home_settings_unsent', user)
  return typeof unsent === 'object' ? { ...unsent } : {}
}

/** The user's choice: in force at once, and to be sent. */
export function changeHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  keepHomeSetting(key, value, user)
  keepUnsent({ ...unsentHomeSettings(user), [key]: value }, user)
}

/** The server has these; what was chosen since is still to be sent. */
export function markHomeSettingsSent(sent: Record<string, unknown>, user: User): void {
  const isNewer = ([key, value]: [string, unknown]) => JSON.stringify(value) !== JSON.stringify(sent[key])
  const newer = Object.entries(unsentHomeSettings(user)).filter(isNewer)
  if (newer.length) keepUnsent(Object.fromEntries(newer), user)
  else storage.remove('home_settings_unsent', user)
}

function keepUnsent(unsent: Record<string, unknown>, user: User): void {
  try {
    storage.set('home_settings_unsent', unsent, user)
  } catch (error) {
    console.warn('[Home] 保存首页设置到本地失败:', error)
  }
}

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
    assetDisplayMode: settings.assetDisplayMode === 'net' ? 'net' : 'total',
    assetCardSkin: normalizeAssetCardSkin(settings.assetCardSkin),
  }
}
