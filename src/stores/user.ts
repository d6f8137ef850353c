import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { getMe, type UserProfile } from '@/api/account'
import type { Currency } from '@/api/market'
import { emitEvent } from '@/platform/events'
import { reLaunch } from '@/platform/pages'
import { onItemChangedElsewhere } from '@/platform/storage'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { clearStoredAuth, getStoredUser, getToken, saveStoredUser, saveToken } from '@/utils/credentials'
import { supportedCurrencies } from '@/utils/currency'
import { clearQueryCache } from '@/utils/queryCache'
import { beginSession, connectSession, expireSession } from '@/utils/request'
import { resolveUserId, storage, type StorageTable } from '@/utils/storage'
import { clearUserSwrCaches } from '@/utils/swrCache'

/** What is hidden on screen: nothing, amounts, or also names and codes. */
export type DesensitizeLevel = 'none' | 'user_amount' | 'user_full'

type FlagKey = {
  [Key in keyof StorageTable]: StorageTable[Key] extends boolean ? Key : never
}[keyof StorageTable]

/** A setting of this device, shared by all its windows. It survives signing out. */
function deviceFlag(key: FlagKey, initial: boolean) {
  const read = () => {
    const stored: unknown = storage.get(key)
    return stored === undefined || stored === '' ? initial : Boolean(stored)
  }
  const flag = ref(read())
  onItemChangedElsewhere(key, () => (flag.value = read()))
  const set = (value: unknown) => {
    flag.value = Boolean(value)
    storage.keep(key, flag.value)
  }
  return [flag, set] as const
}

function readCurrency(code: unknown): Currency {
  const currency = String(code ?? '').toUpperCase() as Currency
  return supportedCurrencies.includes(currency) ? currency : 'CNY'
}

export const useUserStore = defineStore('user', () => {
  const token = ref(getToken())
  const userInfo = shallowRef<UserProfile | null>(getStoredUser())
  const isAuthChecking = ref(false)
  const authPromptShown = ref(false)

  const [userHideAssets, setHideAssets] = deviceFlag('hide_assets', false)
  const [userHideName, setUserHideName] = deviceFlag('user_hide_name', false)
  const [displayFxPnl, storeDisplayFxPnl] = deviceFlag('display_fx_pnl', true)
  const [showSystemTagsOnCard, setShowSystemTagsOnCard] = deviceFlag('show_system_tags_on_card', true)
  const [showXirrUnavailable, setShowXirrUnavailable] = deviceFlag('show_xirr_unavailable', true)
  const [autoCollapseCleared, setAutoCollapseCleared] = deviceFlag('auto_collapse_cleared_portfolios', true)
  const [singlePortfolioMode, setSinglePortfolioMode] = deviceFlag('single_portfolio_mode', false)
  const [autoCollapseSettled, setAutoCollapseSettled] = deviceFlag('auto_collapse_settled_portfolios', true)
  const [usAssetDisplayNameEnabled, setUsAssetDisplayNameEnabled] = deviceFlag(
    'us_asset_display_name_enabled',
    true,
  )
  const mainCurrency = ref(readCurrency(storage.get('display_main_currency')))
  const profitDisplayDensity = ref(storage.get('profit_display_density') || 'smart')

  const isLoggedIn = computed(() => Boolean(token.value))
  /** The user whose session expired. Their pages stay open until somebody signs in. */
  const expiredOwner = ref('')
  const ledgerOwner = computed(() => resolveUserId(userInfo.value) || expiredOwner.value)
  const hideAssets = computed(() => userHideAssets.value)
  const desensitizeLevel = computed<DesensitizeLevel>(() => {
    if (!userHideAssets.value) return 'none'
    return userHideName.value ? 'user_full' : 'user_amount'
  })

  function setAuthChecking(checking: boolean): void {
    isAuthChecking.value = checking
  }

  /** If another user signs in, listeners clear the former user's data before the new user is set. */
  function setAuth(newToken: string, user: UserProfile): void {
    const before = resolveUserId(userInfo.value)
    const now = resolveUserId(user)
    beginSession()
    if (before && now && before !== now) {
      try {
        analytics.clearQueue()
        clearQueryCache()
        emitEvent('auth:user-switch')
      } catch (error) {
        console.warn('切换用户时清除运行时缓存失败:', error)
      }
    }
    // Throws if the storage is full, before the state changes: the sign-in then fails as a whole.
    saveStoredUser(user)
    saveToken(newToken)
    token.value = newToken
    userInfo.value = user
    authPromptShown.value = false
    expiredOwner.value = ''
  }

  function setToken(newToken: string): void {
    token.value = newToken
    saveToken(newToken)
  }

  function setUserInfo(user: UserProfile): void {
    userInfo.value = user
    saveStoredUser(user)
  }

  async function fetchUserInfo(): Promise<UserProfile | undefined> {
    try {
      const profile = await call(getMe, {}, { errorDisplay: 'silent' })
      if (!profile) return undefined
      setUserInfo(profile)
      return profile
    } catch (error) {
      console.error('Fetch user info failed:', error)
      throw error
    }
  }

  /**
   * The backend rejected the token. The pages stay open below the sign-in page, with everything that the user typed.
   */
  function expire(): void {
    const former = resolveUserId(userInfo.value)
    if (former) expiredOwner.value = former
    logout({ mayReturn: true })
  }

  /** Called when the sign-in page closes. If nobody signed in, the former user's data isn't needed any more. */
  function clearExpired(): void {
    expiredOwner.value = ''
  }

  /** Clears the session, the cached responses and the telemetry queue before listeners are notified. */
  function logout({ mayReturn = false } = {}): void {
    const former = userInfo.value
    beginSession()
    if (!mayReturn) expiredOwner.value = ''
    token.value = ''
    userInfo.value = null
    clearStoredAuth()
    try {
      clearUserSwrCaches(former)
      analytics.clearQueue()
      clearQueryCache()
    } catch (error) {
      console.warn('清除缓存失败:', error)
    }
    emitEvent('auth:logout')
  }

  function setMainCurrency(code: string | null | undefined): void {
    mainCurrency.value = readCurrency(code)
    storage.keep('display_main_currency', mainCurrency.value)
  }

  /** With this setting, amounts are hidden at each start, until the user taps the eye icon. */
  function setHideByDefault(on: boolean): void {
    const isNew = on && storage.get('userSettings')?.hideAmountByDefault !== true
    storage.keep('userSettings', { hideAmountByDefault: on })
    if (isNew) setHideAssets(true)
  }

  function setProfitDisplayDensity(density: StorageTable['profit_display_density']): void {
    profitDisplayDensity.value = density
    storage.keep('profit_display_density', density)
  }

  return {
    token,
    userInfo,
    userHideAssets,
    userHideName,
    mainCurrency,
    displayFxPnl,
    profitDisplayDensity,
    showSystemTagsOnCard,
    showXirrUnavailable,
    autoCollapseCleared,
    singlePortfolioMode,
    autoCollapseSettled,
    usAssetDisplayNameEnabled,
    isAuthChecking,
    authPromptShown,
    isLoggedIn,
    ledgerOwner,
    hideAssets,
    desensitizeLevel,
    setAuthChecking,
    setAuth,
    setToken,
    setUserInfo,
    fetchUserInfo,
    expire,
    clearExpired,
    logout,
    toggleHideAssets: () => setHideAssets(!userHideAssets.value),
    setHideAssets,
    setHideByDefault,
    setUserHideName,
    setMainCurrency,
    setDisplayFxPnl: (value: unknown) => storeDisplayFxPnl(value !== false && value !== 'false'),
    setProfitDisplayDensity,
    setShowSystemTagsOnCard,
    setShowXirrUnavailable,
    setAutoCollapseCleared,
    setSinglePortfolioMode,
    setAutoCollapseSettled,
    setUsAssetDisplayNameEnabled,
  }
})

connectSession({
  isLoggedIn: () => useUserStore().isLoggedIn,
  signOut: () => useUserStore().expire(),
})

/**
 * Signs in or out if another window has. Requests use the device's token, so entries would otherwise be saved in the
 * wrong ledger.
 */
export function adoptStoredUser(): void {
  const { ledgerOwner, isLoggedIn, setAuth } = useUserStore()
  const token = getToken()
  const user = getStoredUser()
  if (!token && isLoggedIn) return expireSession()
  if (!token || !user || !ledgerOwner) return
  const isSame = resolveUserId(user) === ledgerOwner
  if (isSame && isLoggedIn) return
  setAuth(token, user)
  if (isSame) return
  void reLaunch('/pages/home/home')
}
onItemChangedElsewhere('auth_token', adoptStoredUser)
