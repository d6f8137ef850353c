import { request } from './request'

/** Preferences that the server keeps for the user. */

const memory = new Map<string, unknown>()
/** Raised when the memory is emptied: an answer on its way belongs to the user before. */
let generation = 0
/** Raised by each change: what was asked before tells of the former value. */
let changes = 0

const pathOf = (key: string) => `/settings/${encodeURIComponent(key)}`
const isUnset = (value: unknown) => value === null || value === undefined || value === ''

function remember(key: string, value: unknown): void {
  changes += 1
  if (isUnset(value)) memory.delete(key)
  else memory.set(key, value)
}

async function attempt(what: string, call: () => Promise<unknown>, done: () => void): Promise<boolean> {
  const mine = generation
  try {
    await call()
    if (mine === generation) done()
    return true
  } catch (error) {
    console.error(`[Settings] ${what} failed:`, error)
    return false
  }
}

/** With a memory for the run of the app; nothing here rejects. A key belongs to this or to the plain calls below, not to both. */
export const settingsApi = {
  async get<T = unknown>(key: string, fallback: T | null = null, useCache = true): Promise<T | null> {
    if (useCache && memory.has(key)) return memory.get(key) as T
    const mine = generation
    const known = changes
    try {
      const answer = await getUserSetting(key)
      const value = (answer?.value ?? fallback) as T | null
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
      () => saveUserSetting(key, value),
      () => remember(key, value),
    )
  },

  setBatch(settings: Record<string, unknown>): Promise<boolean> {
    return attempt(
      `set ${Object.keys(settings).join(', ')}`,
      () => request({ url: '/settings/batch', method: 'POST', data: { settings } }),
      () => Object.entries(settings).forEach(([key, value]) => remember(key, value)),
    )
  },

  delete(key: string): Promise<boolean> {
    return attempt(
      `delete ${key}`,
      () => request({ url: pathOf(key), method: 'DELETE' }),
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

type Options = { hideErrorToast?: boolean; errorDisplay?: 'silent' | 'toast' | 'modal' }

export function getUserSetting(key: string, options?: Options): Promise<{ value?: unknown } | null> {
  return request({ url: pathOf(key), ...options })
}

export function getUserSettings(options?: Options): Promise<{ settings?: Record<string, unknown> } | null> {
  return request({ url: '/settings/', ...options })
}

export function saveUserSetting(key: string, value: unknown, options?: Options): Promise<unknown> {
  return request({ url: '/settings/', method: 'POST', data: { key, value }, ...options })
}
