import { saveSetting } from '@/records/account'
import { call } from '@/utils/call'
import { useChoices, type ChoiceOptions } from './useChoices'
import { useSettings } from './useSettings'

/** Small preferences that the server keeps for the user. */
export function useSettingChoices() {
  const settings = useSettings()
  const { waiting, choose, isSaving } = useChoices()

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
        send: (once) => call(saveSetting, { body: { key, value } }, once),
        onStored() {
          keep({ [key]: value })
          options.onStored?.()
        },
      }),
    keep,
    isSaving,
  }
}
