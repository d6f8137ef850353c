import { saveSetting } from '@/api/account'
import { call } from '@/utils/call'
import { useOptimisticChoices, type ChoiceOptions } from './useOptimisticChoices'
import { useSettings } from './useSettings'

/** Reads and saves the user's small preferences, stored by the backend. */
export function useSettingChoices() {
  const settings = useSettings()
  const { waiting, choose, isSaving } = useOptimisticChoices()

  /** Undefined until the settings have loaded, and for a setting that was never changed. */
  function valueOf(key: string): unknown {
    const choice = waiting(key)
    return choice ? choice.value : settings.data.value?.settings[key]
  }

  /** Updates the cached settings without a request, e.g. after another endpoint has saved them. */
  const updateCached = (values: Record<string, unknown>) =>
    settings.change((current) => ({ ...current, settings: { ...current.settings, ...values } }))

  return {
    settings,
    valueOf,
    choose: (key: string, value: unknown, options: ChoiceOptions = {}) =>
      choose({
        ...options,
        name: key,
        value,
        send: (context) => call(saveSetting, { body: { key, value } }, context),
        onSuccess() {
          updateCached({ [key]: value })
          options.onSuccess?.()
        },
      }),
    updateCached,
    isSaving,
  }
}
