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
  /** What the server holds, as far as it told; a flip that fails goes back to it. */
  const kept: Record<string, boolean> = {}
  /** The latest flip that was saved; what was read before it is out of date. */
  const savedFlips: Record<string, number> = {}
  const flipsUnderWay: Record<string, number> = {}
  let flips = 0

  for (const item of inputs.items) {
    values[item.key] = item.defaultValue ?? false
    kept[item.key] = lastKnown(item)
  }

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
      if (savedFlips[item.key]) return
      const stored = readStoredSwitch((answer as { value?: unknown } | null)?.value, item.defaultValue)
      // Without a stored setting the device's own stands, as it was before any flip.
      if (stored !== undefined || !item.fallbackKey) kept[item.key] = stored ?? item.defaultValue ?? false
      showKept(item)
    } catch (error) {
      console.error('加载设置失败', error)
      if (savedFlips[item.key]) return
      unread.add(item.key)
      if (!flipsUnderWay[item.key]) values[item.key] = kept[item.key] ?? false
    }
  }

  /** Unless a flip is still to be answered: the switch stands as the user left it until then. */
  function showKept(item: SettingSwitch) {
    if (flipsUnderWay[item.key]) return
    const on = kept[item.key] ?? false
    values[item.key] = on
    mirror(item, on)
  }

  const load = () => Promise.all(inputs.items.map(read))
  const retry = () => Promise.all(inputs.items.filter((item) => unread.has(item.key)).map(read))

  async function change(item: SettingSwitch, on: boolean) {
    if (on && item.enableGuard && !(await item.enableGuard())) return
    const flip = ++flips
    const { token } = store
    flipsUnderWay[item.key] = (flipsUnderWay[item.key] ?? 0) + 1
    values[item.key] = on
    mirror(item, on)
    const failure = await saveUserSetting(item.settingKey, on).then(
      () => undefined,
      (error: unknown) => ({ error }),
    )
    flipsUnderWay[item.key]! -= 1
    // Whoever is here by now has settings of their own.
    if (store.token !== token) return
    if (!failure && flip > (savedFlips[item.key] ?? 0)) {
      savedFlips[item.key] = flip
      kept[item.key] = on
      unread.delete(item.key)
    }
    showKept(item)
    if (failure) {
      console.error('保存设置失败', failure.error)
      showSaveError(failure.error)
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
        if (value !== undefined) values[key] = kept[key] = Boolean(value)
      }
    },
    { deep: true },
  )

  return { values, unread, hasUnread: computed(() => unread.size > 0), load, retry, change }
}
