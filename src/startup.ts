import { checkHealth, getMe } from '@/api/account'
import { API_BASE_URL, ENV_MODE, ENV_NAME } from '@/config'
import { showDialog, showToast } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import { installPhoneHost } from '@/platform/host'
import { guardNavigation, historySettled, navigateTo, topPage } from '@/platform/pages'
import { simulatedHost, type SimulatedPhone } from '@/platform/simulatedHost'
import { isAppReplaced, restartApp } from '@/platform/webPage'
import { signInPage } from '@/routes'
import { setDisplayNamePreference } from '@/services/assets/holdingNames'
import { clearStartSnapshot, saveStartSnapshot } from '@/startSnapshot'
import { useThemeStore } from '@/stores/theme'
import { adoptStoredUser, useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { showClientErrorToast } from '@/utils/errorCode'
import { checkRemoteChanges, watchRemoteChanges } from '@/utils/remoteChanges'
import { checkForNewDay } from '@/utils/serviceDay'
import { storage } from '@/utils/storage'
import { initAppVersion } from './utils/appVersion'

/** Pages that are open to signed-out users. */
const routeWhitelist = {
  paths: ['/pages/login/login', '/pages/home/home', '/pages/my/my', '/subpages/my/about/about'],
  folders: ['/subpages/common/', '/subpages/help/'],
}

const operatorFolder = '/subpages/admin/'

let _identifying = false
let _sessionStartTime: number | undefined

export function onLaunch(): void {
  installSimulatedPhone()
  installRouteGuard()
  onEvent('auth:expired', askToSignInAgain)
  useThemeStore().init()
  setDisplayNamePreference(() => useUserStore().usAssetDisplayNameEnabled)
  void initAppVersion()
  console.log(`[App] ${ENV_MODE} ${ENV_NAME} ${API_BASE_URL}`)
  const settings = storage.get('userSettings')
  if (settings?.hideAmountByDefault === true) useUserStore().setHideAssets(true)
  analytics.init({
    enabled: ENV_MODE !== 'local' || import.meta.env.VITE_TELEMETRY === 'true',
    sampleRate: 100,
    batchSize: 10,
    flushInterval: 30,
    debug: ENV_MODE === 'local',
  })
  void checkIdentity()
  warmUp()
  watchRemoteChanges()
}

export function onShow(): void {
  clearStartSnapshot()
  // While suspended, this window may have missed that another one signed in or out.
  adoptStoredUser()
  if (_sessionStartTime !== undefined) void checkRemoteChanges()
  _sessionStartTime ??= Date.now()
  checkForNewDay()
  void checkIdentity()
  try {
    useThemeStore().applyNativeTheme()
  } catch (error) {
    console.warn('[theme] App onShow 刷新原生样式失败:', error)
  }
}

export function onHide(): void {
  console.log('App Hide')
  saveStartSnapshot()
  if (_sessionStartTime !== undefined) void analytics.sessionEnd(Date.now() - _sessionStartTime, 0)
}

let _offering: Promise<boolean> | undefined

/**
 * Offers to restart if a newer version was deployed: the running version can't load its other pages and charts any
 * more. Resolves to whether there is a newer version.
 */
export function offerNewApp(): Promise<boolean> {
  _offering ??= (async () => {
    if (!(await isAppReplaced())) return false
    const { confirm } = await showDialog({
      title: 'Velmora 已更新',
      content: '重新打开后就能继续使用。已经填写、还没有保存的内容需要重新填写。',
      cancelText: '稍后',
      confirmText: '重新打开',
    })
    if (confirm) {
      await historySettled()
      restartApp()
    }
    return true
  })().finally(() => (_offering = undefined))
  return _offering
}

/** Called when the code of a page couldn't be loaded. */
export async function showPageMissing(): Promise<void> {
  if (!(await offerNewApp())) showClientErrorToast('E901')
}

/**
 * Redirects signed-out users to the sign-in page, unless the page is open to everybody. Only operators may open the
 * pages in `operatorFolder`.
 */
function installRouteGuard(): void {
  guardNavigation((url, kind) => {
    const user = useUserStore()
    if (user.isLoggedIn && url.startsWith(operatorFolder) && user.userInfo?.role !== 'admin') {
      showToast({ title: '无权限' })
      return false
    }
    const isPublic =
      routeWhitelist.paths.includes(url) || routeWhitelist.folders.some((folder) => url.startsWith(folder))
    if (isPublic || user.isLoggedIn) return true
    if (kind !== 'navigateBack') setTimeout(openSignInPage)
    return false
  })
}

/** Opens the sign-in page, but never on top of itself: after sign-in, the user returns to the page below. */
function openSignInPage(): void {
  if (topPage.value?.route.path !== signInPage) void navigateTo(signInPage)
}

/** Opens the sign-in page once, even if several requests report the expired token. */
function askToSignInAgain({ wasLoggedIn }: { wasLoggedIn: boolean }): void {
  const user = useUserStore()
  if (!wasLoggedIn || user.authPromptShown) return
  user.authPromptShown = true
  openSignInPage()
}

/** Refreshes the user's profile. Errors aren't shown. */
async function checkIdentity(): Promise<void> {
  const user = useUserStore()
  if (!user.token) {
    console.log('App: No token found, skipping identity check.')
    return
  }
  if (_identifying) return
  _identifying = true
  user.setAuthChecking(true)
  const { token } = user
  try {
    const profile = await call(getMe, {}, { errorDisplay: 'silent' })
    if (user.token !== token) return
    if (profile) {
      user.setUserInfo(profile)
      analytics.identify(profile.id)
    } else console.error('App: getUserMe returned empty')
  } catch (error) {
    console.error('App: Identity Check Failed:', error)
  } finally {
    _identifying = false
    user.setAuthChecking(false)
  }
}

/** Opens the connection before the first real request. */
function warmUp(): void {
  if (!API_BASE_URL || API_BASE_URL.includes('127.0.0.1')) return
  call(checkHealth, {}, { timeout: 2000, retryCount: 0, errorDisplay: 'silent' }).then(
    () => console.log('[App] Warmup request sent'),
    () => {},
  )
}

/** For development: `?phone=ios` in the URL simulates that phone until the window closes. */
function installSimulatedPhone(): void {
  if (ENV_MODE !== 'local') return
  const phone = new URLSearchParams(location.search).get('phone')
  if (phone === 'ios' || phone === 'android' || phone === 'harmony')
    installPhoneHost(simulatedHost(phone satisfies SimulatedPhone))
}
