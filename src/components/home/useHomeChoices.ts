import { shallowRef, watch } from 'vue'
import { getSettings, saveSettings } from '@/api/account'
import { useSettings } from '@/composables/useSettings'
import { onShow } from '@/platform/pageLifecycle'
import { pickHomeSettings } from '@/services/home/homeLayout'
import {
  changeHomeSetting,
  markHomeSettingsSent,
  readHomeSettings,
  mergeHomeSettings,
  applyServerSettings,
  unsentHomeSettings,
  upgradeHomeSettings,
  type HomeSettingKey,
} from '@/services/home/homeSettings'
import { useUserStore } from '@/stores/user'
import { call, silentErrors } from '@/utils/call'
import { retryOnConflict } from '@/utils/ledgerVersion'
import { randomId } from '@/utils/randomId'

/** The user's arrangement of the home tab: stored on this device and merged with changes from other devices. */
export function useHomeChoices() {
  const user = useUserStore()
  const server = useSettings()

  const settings = shallowRef(readHomeSettings(user.ledgerOwner))
  const read = () => void (settings.value = readHomeSettings(user.ledgerOwner))
  // Another page may have changed the settings.
  onShow(read)

  /** Applies a setting on this device. Call `sendHomeChoices` to save it in the backend. */
  function choose(key: HomeSettingKey, value: unknown): void {
    changeHomeSetting(key, value, user.userInfo)
    server.change(({ settings: current }) => ({ settings: { ...current, [key]: value } }))
    read()
  }

  watch(
    [server.data, () => user.ledgerOwner],
    ([stored]) => {
      if (stored && user.isLoggedIn) {
        applyServerSettings(stored.settings, user.userInfo)
        const latest = pickHomeSettings({ ...stored.settings, ...unsentHomeSettings(user.userInfo) })
        for (const [key, value] of Object.entries(upgradeHomeSettings(latest))) {
          choose(key as HomeSettingKey, value)
        }
      }
      read()
    },
    { immediate: true },
  )

  return { settings, choose }
}

export type HomeChoices = ReturnType<typeof useHomeChoices>

let sending: Promise<boolean> | undefined

/** Saves all unsent settings in the backend; false if some couldn't be sent. */
export function sendHomeChoices(): Promise<boolean> {
  sending ??= sendAll().finally(() => (sending = undefined))
  return sending
}

async function sendAll(): Promise<boolean> {
  const user = useUserStore()
  for (;;) {
    const { userInfo } = user
    const changes = unsentHomeSettings(userInfo)
    if (!Object.keys(changes).length) return true
    if (!user.isLoggedIn) return false
    let settled = changes
    try {
      const hasLists = Object.values(changes).some((value) => typeof value === 'object')
      settled = await retryOnConflict(
        async () => (hasLists ? call(getSettings, {}, silentErrors) : undefined),
        async (stored, baseVersion) => {
          const latest = stored ? mergeHomeSettings(changes, stored.settings, userInfo) : changes
          await call(
            saveSettings,
            { body: { settings: latest } },
            { key: randomId(), baseVersion, ...silentErrors },
          )
          return latest
        },
      )
    } catch (error) {
      console.warn('[Home] 首页设置还没有同步:', error)
      return false
    }
    markHomeSettingsSent(changes, settled, userInfo)
  }
}
