import type { IconName } from '@/components/controls/app-icon/icons'
import type { useUserStore } from '@/stores/user'

type UserStore = ReturnType<typeof useUserStore>

/** The members of the user store that are on or off. */
export type Flag = {
  [Name in keyof UserStore]-?: UserStore[Name] extends boolean ? Name : never
}[keyof UserStore]

/** One switch of a list, and the setting of the user that it stands for. */
export interface SettingSwitch {
  key: string
  /** The name of the setting on the server. */
  settingKey: string
  icon: IconName
  title: string
  /** Explains the switch in a dialog; `detail` does so in a sheet, line by line, and comes first. */
  desc?: string
  detail?: string[]
  helpArticleKey?: string
  helpText?: string
  /** What holds before and without a stored setting. */
  defaultValue?: boolean
  /** The member of the user store that stands in for a missing setting. */
  fallbackKey?: Flag
  /** The action of the user store that mirrors the setting, named after the member that it sets. */
  storeSetter?: `set${Capitalize<Flag>}` & keyof UserStore
  trackEvent?: string
  onChanged?: (on: boolean) => void
  /** Asked before switching on; false refuses, after telling the user why. */
  enableGuard?: () => Promise<boolean>
  disabledTip?: string | (() => string)
  silentToast?: boolean
}

/** Reads a stored setting; undefined when there is none. Settings that are on by default are off only for "false". */
export function readStoredSwitch(value: unknown, defaultValue = false): boolean | undefined {
  if (value === null || value === undefined) return undefined
  if (value === false || value === 'false') return false
  return defaultValue || Boolean(value)
}
