import { computed, reactive, shallowReactive, watch } from 'vue'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { getUserSetting, saveUserSetting } from '@/utils/settings'
import { showInfo, showSaveError } from '@/utils/toast'
import { readStoredSwitch, type SettingSwitch } from './settingSwitch'

interface Inputs {
  items: SettingSwitch[]
  externalValues: Record<string, unknown>
}

/** The values behind a list of switches: read from the server, changed at once, taken back when a save fails. */
export function useSettingSwitches(inputs: Inputs) {
  // Settings name the store's members and actions in their tables.
  const store = useUserStore() as unknown as Record<string, unknown>

  const values = reactive<Record<string, boolean>>({})
  /** What the server didn't tell: shown as last known on this device, and not to be changed. */
  const unread = shallowReactive(new Set<string>())
  const changed = new Set<string>()

  for (const item of inputs.items) values[item.key] = item.defaultValue ?? false

  function mirror(item: SettingSwitch, on: boolean) {
    const setter = item.storeSetter ? store[item.storeSetter] : undefined
    if (typeof setter === 'function') setter(on)
  }

  /** The store keeps each setting on the device, under the name of its setter. */
  function lastKnown(item: SettingSwitch): boolean {
    const member = item.storeSetter?.replace(/^set(.)/, (_, first: string) => first.toLowerCase())
    const known = store[item.fallbackKey ?? member ?? '']
    return typeof known === 'boolean' ? known : (values[item.key] ?? false)
  }

  async function read(item: SettingSwitch) {
    try {
      const answer = await getUserSetting(item.settingKey)
      unread.delete(item.key)
      // A switch that was flipped meanwhile is newer than the answer.
      if (changed.has(item.key)) return
      const stored = readStoredSwitch((answer as { value?: unknown } | null)?.value, item.defaultValue)
      const fallback = item.fallbackKey ? Boolean(store[item.fallbackKey]) : (item.defaultValue ?? false)
      values[item.key] = stored ?? fallback
      mirror(item, stored ?? fallback)
    } catch (error) {
      console.error('加载设置失败', error)
      if (changed.has(item.key)) return
      values[item.key] = lastKnown(item)
      unread.add(item.key)
    }
  }

  const load = () => Promise.all(inputs.items.map(read))
  const retry = () => Promise.all(inputs.items.filter((item) => unread.has(item.key)).map(read))

  async function change(item: SettingSwitch, on: boolean) {
    if (on && item.enableGuard && !(await item.enableGuard())) return
    const before = values[item.key] ?? false
    changed.add(item.key)
    values[item.key] = on
    mirror(item, on)
    try {
      await saveUserSetting(item.settingKey, on)
    } catch (error) {
      values[item.key] = before
      mirror(item, before)
      console.error('保存设置失败', error)
      showSaveError(error)
      return
    }
    if (!item.silentToast) showInfo(on ? '已开启' : '已关闭')
    if (item.trackEvent) analytics.track(item.trackEvent, { enabled: on })
    item.onChanged?.(on)
  }

  watch(
    () => inputs.externalValues,
    (external) => {
      for (const [key, value] of Object.entries(external)) {
        if (value !== undefined) values[key] = Boolean(value)
      }
    },
    { deep: true },
  )

  return { values, unread, hasUnread: computed(() => unread.size > 0), load, retry, change }
}
