import { computed, watch } from 'vue'
import { useSettingChoices } from '@/composables/useSettingChoices'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { showInfo } from '@/utils/toast'
import { readStoredSwitch, type Flag, type SettingSwitch } from './settingSwitch'

interface Inputs {
  items: SettingSwitch[]
  externalValues: Record<string, unknown>
}

/** Returns e.g. "hideAssets" for "setHideAssets". */
const flagOf = (setter: NonNullable<SettingSwitch['storeSetter']>) =>
  (setter.charAt(3).toLowerCase() + setter.slice(4)) as Flag

/** The values of a list of switches, with optimistic updates that are undone if a save fails. */
export function useSettingSwitches(inputs: Inputs) {
  const store = useUserStore()
  const { settings, valueOf, choose, updateCached } = useSettingChoices()

  /** The value on this device, from the user store. */
  function lastKnown({ storeSetter, fallbackKey }: SettingSwitch): boolean | undefined {
    const member = fallbackKey ?? (storeSetter && flagOf(storeSetter))
    return member && store[member]
  }
  /** The values before any change by the user, to return to if the backend has no value. */
  const initial = Object.fromEntries(inputs.items.map((item) => [item.key, lastKnown(item)]))

  function storedValue(item: SettingSwitch): boolean | undefined {
    const stored = readStoredSwitch(valueOf(item.settingKey), item.defaultValue)
    if (stored !== undefined || !settings.data.value) return stored
    return (item.fallbackKey ? initial[item.key] : undefined) ?? item.defaultValue ?? false
  }

  /** Undefined if neither the backend nor this device knows the value. */
  const isOn = (item: SettingSwitch) => storedValue(item) ?? initial[item.key]
  const values = computed(() => Object.fromEntries(inputs.items.map((item) => [item.key, isOn(item)])))

  function updateStore({ storeSetter }: SettingSwitch, on: boolean | undefined) {
    if (storeSetter && on !== undefined) store[storeSetter](on)
  }
  for (const item of inputs.items) {
    watch(
      () => storedValue(item),
      (on) => updateStore(item, on),
      { immediate: true, flush: 'sync' },
    )
  }

  async function change(item: SettingSwitch, on: boolean) {
    if (on && item.enableGuard && !(await item.enableGuard())) return
    const isStored = await choose(item.settingKey, on, {
      onSuccess() {
        if (item.trackEvent) analytics.track(item.trackEvent, { enabled: on })
        item.onChanged?.(on)
      },
      onRefused: () => updateStore(item, isOn(item)),
    })
    if (isStored && !item.silentToast) showInfo(on ? '已开启' : '已关闭')
  }

  watch(
    () => inputs.externalValues,
    (external) => {
      const set = inputs.items.filter(({ key }) => external[key] !== undefined)
      updateCached(Object.fromEntries(set.map(({ key, settingKey }) => [settingKey, Boolean(external[key])])))
    },
    { deep: true },
  )

  return { values, settings, change }
}
