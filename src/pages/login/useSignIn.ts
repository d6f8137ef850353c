import { computed, reactive, shallowRef, watch } from 'vue'
import {
  signInWithApple,
  signInWithCode,
  signInWithPassword,
  signInWithWeChat,
  type SignInResponse,
} from '@/api/account'
import { showToast } from '@/platform/dialogs'
import { phoneHost, type AppleSignIn } from '@/platform/host'
import { statusOf } from '@/platform/http'
import { onBackPress, onShow, onUnload, usePage } from '@/platform/pageLifecycle'
import { closePage, reLaunch, switchTab, topPage } from '@/platform/pages'
import {
  appleIdentity,
  failureReason,
  isEmail,
  isReachable,
  messageOfFailure,
  type LoginType,
} from '@/services/account/signIn'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call, interactiveTimeout } from '@/utils/call'
import { resolveUserId } from '@/utils/storage'

const homeTab = '/pages/home/home'
/** Milliseconds for which "登录成功" is shown before the page changes. */
const successPause = 1500

/** Here, 401 means a wrong code or password, not an expired session. */
const ownRefusal = { skipAuthHandler: true, timeout: interactiveTimeout }

interface SignInMethod<Identity = void> {
  type: LoginType
  /** Asks another app who the user is. Some phones don't report that the user has returned without signing in. */
  identify?: () => Promise<Identity>
  send: (identity: Identity) => Promise<SignInResponse>
  /** The error message if the backend gives no reason. */
  fallback: string
  goHome: (url: string) => Promise<unknown>
}

/** The four ways to sign in. Each first asks for consent to the agreements. */
export function useSignIn() {
  const user = useUserStore()
  const form = reactive({ identity: '', code: '', password: '' })
  const mode = shallowRef<'otp' | 'password'>('otp')
  const agreed = shallowRef(false)
  const loading = shallowRef(false)

  const providers = phoneHost().signInProviders()
  const canSubmit = computed(() => {
    if (!form.identity) return false
    return mode.value === 'otp' ? form.code.length >= 4 : form.password.length > 0
  })

  /** The sign-in to continue after the user has consented. */
  const pending = shallowRef<() => void>()

  function withConsent(action: () => void) {
    if (agreed.value) action()
    else pending.value = action
  }

  function acceptAgreements() {
    const action = pending.value
    agreed.value = true
    pending.value = undefined
    action?.()
  }

  const submit = () => {
    if (canSubmit.value && !loading.value) withConsent(() => void signIn(formMethod()))
  }
  const submitWeChat = () => withConsent(() => void signIn(weChat))
  const submitApple = () => withConsent(() => void signIn(apple))

  function formMethod(): SignInMethod {
    const { identity, code, password } = form
    return {
      type: isEmail(identity) ? 'email' : 'phone',
      send: () =>
        mode.value === 'otp'
          ? call(signInWithCode, { body: { identity, code } }, ownRefusal)
          : call(signInWithPassword, { body: { identity, password } }, ownRefusal),
      fallback: '登录失败',
      goHome: switchTab,
    }
  }

  const weChat: SignInMethod<string> = {
    type: 'wechat',
    async identify() {
      const { code } = await phoneHost().signInWithWeChat()
      if (!code) throw new Error('微信登录失败：未获取到授权码')
      return code
    },
    send: (code) => call(signInWithWeChat, { body: { code, platform: 'app-plus' } }),
    fallback: '登录失败',
    goHome: switchTab,
  }

  const apple: SignInMethod<AppleSignIn> = {
    type: 'apple',
    identify: () => phoneHost().signInWithApple(),
    send: (identity) => call(signInWithApple, { body: appleIdentity(identity) }),
    fallback: 'Apple 登录失败',
    goHome: reLaunch,
  }

  /**
   * `loading` stays true until the page has closed, so that a second tap can't use the code again. While another app is
   * asked, it is false: the user may return without an answer and sign in another way.
   */
  async function signIn<Identity>(method: SignInMethod<Identity>): Promise<void> {
    if (loading.value) return
    const before = user.token
    let isSending = false
    /** Whether the user is signing in another way, or has left this page and done so. That newer sign-in is kept. */
    const isOutdated = () => (loading.value && !isSending) || (user.token !== '' && user.token !== before)
    try {
      const identity = (await method.identify?.()) as Identity
      if (isOutdated()) return
      loading.value = isSending = true
      const response = await method.send(identity)
      if (isOutdated()) return
      if (!response?.access_token) throw new Error(method.fallback)
      completeSignIn(method.type, response)
    } catch (failure) {
      if (isSending) loading.value = false
      if (isOutdated()) return
      const details = {
        login_type: method.type,
        status: statusOf(failure) ?? 0,
        reason: failureReason(failure),
      }
      analytics.track('login_fail', details, { immediate: true })
      showMessage(messageOfFailure(failure, method.fallback))
      return
    }
    await leave(method.goHome)
    loading.value = false
  }

  function completeSignIn(type: LoginType, response: SignInResponse) {
    former = user.ledgerOwner
    user.setAuth(response.access_token, response.user)
    analytics.track('login', { login_type: type, is_new_user: response.is_new_user })
    if (response.is_new_user) analytics.track('register', { register_type: type, has_referral: false })
    showToast({ title: '登录成功', icon: 'success' })
  }

  /** The id of the user who was signed in before. The pages behind this one show that user's data. */
  let former = ''
  const isAboveAnother = () => {
    const owner = former || user.ledgerOwner
    return owner !== '' && owner !== resolveUserId(user.userInfo)
  }

  // The pages behind this one show data of the user whose session has expired: only that user may return to them.
  // Anybody else starts at the home tab.
  onBackPress(() => {
    if (!isAboveAnother()) return false
    void reLaunch(homeTab)
    return true
  })
  onUnload(user.clearExpired)
  const page = usePage()
  // Closes the page if the user signs in elsewhere: in another browser window, or on a second sign-in page above this
  // one, which a link has opened.
  let isDone = false
  const closeIfDone = () => void (isDone && topPage.value?.id === page.id && closePage())
  watch(
    () => user.isLoggedIn,
    (isSignedIn) => {
      isDone = isSignedIn && !loading.value
      closeIfDone()
    },
  )
  onShow(closeIfDone)

  let timer: ReturnType<typeof setTimeout> | undefined
  let goOn: (() => void) | undefined
  onUnload(() => clearTimeout(timer))
  // If the user was reading an agreement when signing in succeeded, leave the page when they return.
  onShow(() => goOn?.())

  function leave(goHome: SignInMethod['goHome']): Promise<void> {
    return new Promise((resolve) => {
      timer = setTimeout(() => {
        const next = isAboveAnother() ? reLaunch : former ? closePage : goHome
        goOn = () => void next(homeTab).then(() => resolve())
        if (topPage.value?.id === page.id) goOn()
      }, successPause)
    })
  }

  const toggleMode = () => (mode.value = mode.value === 'otp' ? 'password' : 'otp')

  return {
    form,
    mode,
    agreed,
    loading,
    canSubmit,
    codeProblem: computed(() => (isReachable(form.identity) ? '' : '请输入正确的手机号或邮箱')),
    hasWeChat: providers.includes('wechat'),
    hasApple: providers.includes('apple'),
    asksConsent: computed(() => pending.value !== undefined),
    submit,
    submitWeChat,
    submitApple,
    toggleMode,
    acceptAgreements,
    refuseAgreements: () => (pending.value = undefined),
  }
}

function showMessage(title: string): void {
  if (title) showToast({ title })
}
