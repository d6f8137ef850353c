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
 * Which colour a rise has. Every root element binds `data-pnl` to it, and the style variables for
 * rises and falls swap with that attribute.
 */
export const usePnlColorStore = defineStore('pnlColor', () => {
  const scheme = ref(normalizePnlScheme(storage.get(localKey, getStoredUser())))
  const isGreenUp = computed(() => scheme.value === pnlSchemeGreenUp)
  const schemeLabel = computed(() => (isGreenUp.value ? '绿涨红跌' : '红涨绿跌'))

  /** Whose choice the server was asked for. */
  let syncedFor = ''
  /** Raised by each choice and each change of user: an older answer doesn't undo it. */
  let generation = 0
  /** What a choice that isn't saved gives way to. */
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

  /** False when the server told nothing: the device's own choice stands. */
  async function syncFromServer(): Promise<boolean> {
    const mine = generation
    try {
      const { value } = await call(getSetting, { key: settingKey }, { errorDisplay: 'silent' })
      if (mine !== generation || !value) return true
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
    // The next page to show asks again.
    if (!(await syncFromServer()) && syncedFor === userId) syncedFor = ''
  }

  /** Changes the screen at once; false when the server refused and has another scheme. */
  async function setScheme(value: unknown): Promise<boolean> {
    const wanted = normalizePnlScheme(value)
    const isSame = wanted === scheme.value
    applyLocal(wanted)
    if (isSame) return true
    const mine = ++generation
    // One after the other: the server ends with what was chosen last.
    const saved = saving.then(async () => {
      if (mine !== generation) return true
      const isSaved = await settingsApi.set(settingKey, wanted)
      if (isSaved) stored = wanted
      else if (mine === generation) applyLocal(stored)
      return isSaved
    })
    saving = saved
    return saved
  }

  /** No choice of a former user stays on the device. */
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
