import { getSetting, removeSetting, saveSetting, saveSettings, type UserSetting } from '@/api/account'
import { call } from './call'
import { getStoredUserId } from './credentials'
import { fetchUntilCurrent, markQueriesStale, queryEntry, queryKey } from './queryCache'

async function attempt(what: string, save: () => Promise<void>): Promise<boolean> {
  try {
    await save()
    return true
  } catch (error) {
    console.error(`[Settings] ${what} failed:`, error)
    return false
  }
}

/** Reads and writes single settings that the backend stores for the user. Never rejects. */
export const settingsApi = {
  /** Cached until a setting is saved. */
  async get<T = unknown>(key: string, fallback: T | null = null, useCache = true): Promise<T | null> {
    const cacheKey = queryKey(getStoredUserId(), getSetting.path, { key })
    const setting = queryEntry<UserSetting>(cacheKey, getSetting.path)
    if (!useCache || !setting.requestedAt) await fetchUntilCurrent(setting, () => call(getSetting, { key }))
    return (setting.data.value?.value ?? fallback) as T | null
  },

  set: (key: string, value: unknown) =>
    attempt(`set ${key}`, () => call(saveSetting, { body: { key, value } })),
  setBatch: (settings: Record<string, unknown>) =>
    attempt(`set ${Object.keys(settings).join(', ')}`, () => call(saveSettings, { body: { settings } })),
  delete: (key: string) => attempt(`delete ${key}`, () => call(removeSetting, { key })),
  clearCache: markQueriesStale,

  async getAssetGoal(): Promise<number> {
    return Number(await settingsApi.get('asset_goal_amount', 0)) || 0
  },
  setAssetGoal: (amount: number) => settingsApi.set('asset_goal_amount', amount),

  async getAssetGoalType(): Promise<'net' | 'total'> {
    return (await settingsApi.get('asset_goal_type', 'total')) === 'net' ? 'net' : 'total'
  },
  setAssetGoalType: (type: string) => settingsApi.set('asset_goal_type', type === 'net' ? 'net' : 'total'),

  async getAssetGoalCurrency(): Promise<string> {
    return String((await settingsApi.get('asset_goal_currency', 'CNY')) || 'CNY').toUpperCase()
  },
  setAssetGoalWithCurrency(amount: number | string | null, currency?: string): Promise<boolean> {
    return settingsApi.setBatch(
      amount
        ? { asset_goal_amount: amount, asset_goal_currency: currency || 'CNY' }
        : { asset_goal_amount: 0, asset_goal_currency: '' },
    )
  },
}
