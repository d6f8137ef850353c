import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { getSetting } from '@/api/account'
import { onEvent } from '@/platform/events'
import { removeItem, storageKeys } from '@/platform/storage'
import { call } from '@/utils/call'
import { getStoredUser } from '@/utils/credentials'
import { settingsApi } from '@/utils/settings'
import { storage } from '@/utils/storage'

export type PnlColorScheme = 'red-up' | 'green-up'
const pnlSchemeRedUp = 'red-up'
const pnlSchemeGreenUp = 'green-up'

const localKey = 'app_pnl_color_scheme'
const settingKey = 'pnl_color_scheme'

function normalizePnlScheme(value: unknown): PnlColorScheme {
  return value === pnlSchemeGreenUp ? pnlSchemeGreenUp : pnlSchemeRedUp
}

/**
 * The colours for gains and losses. Root elements bind `data-pnl` to it, which swaps the CSS variables for gains and
 * losses.
 */
export const usePnlColorStore = defineStore('pnlColor', () => {
  const scheme = ref(normalizePnlScheme(storage.get(localKey, getStoredUser())))
  const isGreenUp = computed(() => scheme.value === pnlSchemeGreenUp)
  const schemeLabel = computed(() => (isGreenUp.value ? '绿涨红跌' : '红涨绿跌'))

  /** The user whose choice was requested from the backend. */
  let syncedFor = ''
  /** Incremented when the user or the choice changes, so that older responses are ignored. */
  let generation = 0
  /** The stored scheme, restored if saving fails. */
  let stored = scheme.value
  let saving: Promise<unknown> = Promise.resolve()

  function applyLocal(value: unknown): void {
    scheme.value = normalizePnlScheme(value)
    try {
      storage.set(localKey, scheme.value, getStoredUser())
    } catch (error) {
      console.warn('[pnlColor] 本地缓存写入失败:', error)
    }
  }

  /** Resolves to false if the request failed; the device's choice applies then. */
  async function syncFromServer(): Promise<boolean> {
    const current = generation
    try {
      const { value } = await call(getSetting, { key: settingKey }, { errorDisplay: 'silent' })
      if (current !== generation || !value) return true
      stored = normalizePnlScheme(value)
      if (stored !== scheme.value) applyLocal(stored)
      return true
    } catch (error) {
      console.warn('[pnlColor] 读取涨跌颜色失败:', error)
      return false
    }
  }

  async function ensureSynced(userId: string): Promise<void> {
    if (!userId || userId === syncedFor) return
    syncedFor = userId
    // If the request failed, the next page that shows tries again.
    if (!(await syncFromServer()) && syncedFor === userId) syncedFor = ''
  }

  /** Applies the scheme at once. Resolves to false if the backend rejected it. */
  async function setScheme(value: unknown): Promise<boolean> {
    const chosen = normalizePnlScheme(value)
    const isSame = chosen === scheme.value
    applyLocal(chosen)
    if (isSame) return true
    const current = ++generation
    // One save at a time, so that the backend ends up with the latest choice.
    const saved = saving.then(async () => {
      if (current !== generation) return true
      const isSaved = await settingsApi.set(settingKey, chosen)
      if (isSaved) stored = chosen
      else if (current === generation) applyLocal(stored)
      return isSaved
    })
    saving = saved
    return saved
  }

  /** Removes the choices of all users from the device. */
  function reset(): void {
    generation += 1
    syncedFor = ''
    stored = scheme.value = pnlSchemeRedUp
    try {
      storageKeys()
        .filter((key) => key === localKey || key.startsWith(`${localKey}::`))
        .forEach(removeItem)
    } catch (error) {
      console.warn('[pnlColor] 清除本地缓存失败:', error)
    }
  }

  onEvent('auth:logout', reset)
  onEvent('auth:user-switch', reset)

  return { scheme, isGreenUp, schemeLabel, ensureSynced, applyLocal, setScheme, syncFromServer, reset }
})
