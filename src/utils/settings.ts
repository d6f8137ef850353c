import { getSetting, removeSetting, saveSetting, saveSettings } from '@/records/account'
import { call } from './call'
import { isGiven } from './figures'

/** Preferences that the server keeps for the user. */

const memory = new Map<string, unknown>()
/** Raised when the memory is emptied: an answer on its way belongs to the user before. */
let generation = 0
/** Raised by each change: what was asked before tells of the former value. */
let changes = 0

function remember(key: string, value: unknown): void {
  changes += 1
  if (isGiven(value)) memory.set(key, value)
  else memory.delete(key)
}

async function attempt(what: string, save: () => Promise<void>, done: () => void): Promise<boolean> {
  const mine = generation
  try {
    await save()
    if (mine === generation) done()
    return true
  } catch (error) {
    console.error(`[Settings] ${what} failed:`, error)
    return false
  }
}

/** With a memory for the run of the app; nothing here rejects. A key belongs to this or to the endpoints, not to both. */
export const settingsApi = {
  async get<T = unknown>(key: string, fallback: T | null = null, useCache = true): Promise<T | null> {
    if (useCache && memory.has(key)) return memory.get(key) as T
    const mine = generation
    const known = changes
    try {
      const stored = await call(getSetting, { key })
      const value = (stored.value ?? fallback) as T | null
      if (useCache && mine === generation && known === changes) memory.set(key, value)
      return value
    } catch (error) {
      console.error(`[Settings] get ${key} failed:`, error)
      return fallback
    }
  },

  set(key: string, value: unknown): Promise<boolean> {
    return attempt(
      `set ${key}`,
      () => call(saveSetting, { body: { key, value } }),
      () => remember(key, value),
    )
  },

  setBatch(settings: Record<string, unknown>): Promise<boolean> {
    return attempt(
      `set ${Object.keys(settings).join(', ')}`,
      () => call(saveSettings, { body: { settings } }),
      () => Object.entries(settings).forEach(([key, value]) => remember(key, value)),
    )
  },

  delete(key: string): Promise<boolean> {
    return attempt(
      `delete ${key}`,
      () => call(removeSetting, { key }),
      () => remember(key, null),
    )
  },

  clearCache(): void {
    memory.clear()
    generation += 1
    console.log('[Settings] Cache cleared')
  },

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
