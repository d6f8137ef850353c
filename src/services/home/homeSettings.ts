import {
  homeSettingKeys,
  insertMissingHomeModules,
  migrateHomeLayoutVersion,
  migrateLegacyAnalysisModule,
  normalizeAssetCardSkin,
  pickHomeSettings,
  type AssetCardSkin,
  type HomeSettings,
} from './homeLayout'
import { settingsApi } from '@/utils/settings'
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
export function keepHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  try {
    storage.set(key, value as never, user)
  } catch (error) {
    console.warn('[Home] 保存首页设置到本地失败:', key, error)
  }
}

const unsentOf = (user: User) => storage.get('home_settings_unsent', user) || {}

/** The user's choice: in force at once, and on its way to the server until that has it. */
export function changeHomeSetting(key: HomeSettingKey, value: unknown, user: User): void {
  keepHomeSetting(key, value, user)
  keepUnsent({ ...unsentOf(user), [key]: value }, user)
}

function keepUnsent(unsent: Record<string, unknown>, user: User): void {
  try {
    storage.set('home_settings_unsent', unsent, user)
  } catch (error) {
    console.warn('[Home] 保存首页设置到本地失败:', error)
  }
}

let sending: Promise<void> | undefined

export function sendHomeSettings(user: User): Promise<void> {
  const changes = unsentOf(user)
  if (Object.keys(changes).length === 0) return Promise.resolve()
  sending ??= settingsApi
    .setBatch(changes)
    .then((taken) => {
      const isNewer = ([key, value]: [string, unknown]) =>
        JSON.stringify(value) !== JSON.stringify(changes[key])
      if (taken) keepUnsent(Object.fromEntries(Object.entries(unsentOf(user)).filter(isNewer)), user)
    })
    .finally(() => (sending = undefined))
  return sending
}

/** The device's copy takes over what the server knows; gives all settings as they now are. */
export function mergeServerSettings(answer: Record<string, unknown>, user: User): HomeSettings {
  const fromServer = pickHomeSettings(answer)
  for (const [field, key] of Object.entries(homeSettingKeys)) {
    const value = fromServer[field as keyof HomeSettings]
    if (value !== null && !(key in unsentOf(user))) keepHomeSetting(key, value, user)
  }
  return readHomeSettings(user)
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

/** The layout as this version of the app knows it, and whether the stored one must be replaced. */
export function upgradeLayout(settings: HomeSettings): HomeLayout & { changed: boolean } {
  const stored = readLayout(settings)
  const complete = insertMissingHomeModules(stored.order)
  const order =
    settings.moduleOrder === null ? complete : migrateHomeLayoutVersion(complete, settings.layoutVersion)
  return {
    order,
    visibility: stored.visibility,
    changed: stored.migrated || order.join() !== stored.order.join(),
  }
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
