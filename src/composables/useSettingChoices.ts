import { saveSetting } from '@/api/account'
import { call } from '@/utils/call'
import { useOptimisticChoices, type ChoiceOptions } from './useOptimisticChoices'
import { useSettings } from './useSettings'

/** Small preferences that the server keeps for the user. */
export function useSettingChoices() {
  const settings = useSettings()
  const { waiting, choose, isSaving } = useOptimisticChoices()

  /** Undefined while the server has told nothing, and for what was never set. */
  function valueOf(key: string): unknown {
    const choice = waiting(key)
    return choice ? choice.value : settings.data.value?.settings[key]
  }

  /** What the server has by now, before it is asked anew. */
  const keep = (values: Record<string, unknown>) =>
    settings.change((known) => ({ ...known, settings: { ...known.settings, ...values } }))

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
          keep({ [key]: value })
          options.onSuccess?.()
        },
      }),
    keep,
    isSaving,
  }
}
