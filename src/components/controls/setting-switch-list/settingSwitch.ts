import type { IconName } from '@/components/controls/app-icon/icons'
import type { useUserStore } from '@/stores/user'

type UserStore = ReturnType<typeof useUserStore>

/** The boolean members of the user store. */
export type Flag = {
  [Name in keyof UserStore]-?: UserStore[Name] extends boolean ? Name : never
}[keyof UserStore]

/** A switch and the user's setting that it changes. */
export interface SettingSwitch {
  key: string
  /** The name of the setting in the backend. */
  settingKey: string
  icon: IconName
  title: string
  /** An explanation in a dialog. `detail` takes precedence: it explains in a sheet, one paragraph per item. */
  desc?: string
  detail?: string[]
  helpArticleKey?: string
  helpText?: string
  /** The value if none is stored. */
  defaultValue?: boolean
  /** The member of the user store whose value is used if none is stored. */
  fallbackKey?: Flag
  /** The action of the user store that keeps a copy of the setting, e.g. "setHideAssets". */
  storeSetter?: `set${Capitalize<Flag>}` & keyof UserStore
  trackEvent?: string
  onChanged?: (on: boolean) => void
  /** Whether the setting may be switched on. If not, the function tells the user why. */
  enableGuard?: () => Promise<boolean>
  disabledTip?: string | (() => string)
  silentToast?: boolean
}

/**
 * Parses a stored setting; undefined if there is none. Settings that are on by default are only off if "false" is
 * stored.
 */
export function readStoredSwitch(value: unknown, defaultValue = false): boolean | undefined {
  if (value === null || value === undefined) return undefined
  if (value === false || value === 'false') return false
  return defaultValue || Boolean(value)
}
