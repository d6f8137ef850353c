import { computed, reactive, shallowRef } from 'vue'
import { useCountdown } from '@/composables/useCountdown'
import { useSubmitGuard } from '@/composables/useSubmitGuard'
import { showToast } from '@/platform/dialogs'
import { phoneHost } from '@/platform/host'
import { onShow, onUnload, usePage } from '@/platform/pageLife'
import { reLaunch, switchTab, topPage } from '@/platform/pages'
import type { SignInAnswer } from '@/records/account'
import {
  failureReason,
  isEmail,
  isReachable,
  requestLoginCode,
  signInWithApple,
  signInWithCode,
  signInWithPassword,
  signInWithWeChat,
  untoldFailure,
  type LoginType,
} from '@/services/account/signIn'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'

const homeTab = '/pages/home/home'
/** The user reads "登录成功" before the page changes. */
const successPause = 1500

interface Way {
  type: LoginType
  call: () => Promise<SignInAnswer>
  /** What a failure without a reason of its own says. */
  fallback: string
  goHome: (url: string) => Promise<void>
}

/** The four ways to sign in, each after consent to the agreements. */
export function useSignIn() {
  const form = reactive({ identity: '', code: '', password: '' })
  const mode = shallowRef<'otp' | 'password'>('otp')
  const agreed = shallowRef(false)
  const loading = shallowRef(false)

  const mainGuard = useSubmitGuard()
  const weChatGuard = useSubmitGuard()
  const appleGuard = useSubmitGuard()
  const codeGuard = useSubmitGuard()
  const { countdown, start: startCountdown } = useCountdown()

  const providers = phoneHost().signInProviders()
  const canSubmit = computed(() => {
    if (!form.identity) return false
    return mode.value === 'otp' ? form.code.length >= 4 : form.password.length > 0
  })

  /** The sign-in that the consent dialog holds back. */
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
    if (canSubmit.value && !loading.value) withConsent(() => void mainGuard.run(() => signIn(wayOfForm())))
  }
  const submitWeChat = () => withConsent(() => void weChatGuard.run(() => signIn(weChat)))
  const submitApple = () => withConsent(() => void appleGuard.run(() => signIn(apple)))

  function wayOfForm(): Way {
    const { identity, code, password } = form
    return {
      type: isEmail(identity) ? 'email' : 'phone',
      call: () =>
        mode.value === 'otp' ? signInWithCode(identity, code) : signInWithPassword(identity, password),
      fallback: '登录失败',
      goHome: switchTab,
    }
  }

  const weChat: Way = {
    type: 'wechat',
    async call() {
      const { code } = await phoneHost().signInWithWeChat()
      if (!code) throw new Error('微信登录失败：未获取到授权码')
      return signInWithWeChat(code)
    },
    fallback: '登录失败',
    goHome: switchTab,
  }

  const apple: Way = {
    type: 'apple',
    call: async () => signInWithApple(await phoneHost().signInWithApple()),
    fallback: 'Apple 登录失败',
    goHome: reLaunch,
  }

  /** After a success it ends only with the page, so that no second tap can use up the code. */
  async function signIn(way: Way): Promise<void> {
    loading.value = true
    const user = useUserStore()
    const before = user.token
    /** Whoever left this page and signed in anew stays who they are. */
    const isOvertaken = () => user.token !== '' && user.token !== before
    try {
      const answer = await way.call()
      if (isOvertaken()) return
      welcome(way.type, answer)
    } catch (failure) {
      loading.value = false
      if (isOvertaken()) return
      const { statusCode = 0 } = Object(failure) as { statusCode?: number }
      const details = { login_type: way.type, status: statusCode, reason: failureReason(failure) }
      analytics.track('login_fail', details, { immediate: true })
      tell(untoldFailure(failure, way.fallback))
      return
    }
    await leave(way.goHome)
    loading.value = false
  }

  function welcome(type: LoginType, answer: SignInAnswer) {
    useUserStore().setAuth(answer.access_token, answer.user)
    analytics.track('login', { login_type: type, is_new_user: answer.is_new_user })
    if (answer.is_new_user) analytics.track('register', { register_type: type, has_referral: false })
    showToast({ title: '登录成功', icon: 'success' })
  }

  const page = usePage()
  let timer: ReturnType<typeof setTimeout> | undefined
  let goOn: (() => void) | undefined
  onUnload(() => clearTimeout(timer))
  // Whoever was reading an agreement meanwhile goes on when they come back.
  onShow(() => goOn?.())

  function leave(goHome: Way['goHome']): Promise<void> {
    return new Promise((resolve) => {
      timer = setTimeout(() => {
        goOn = () => void goHome(homeTab).then(resolve, resolve)
        if (topPage.value?.id === page.id) goOn()
      }, successPause)
    })
  }

  const sendCode = () =>
    codeGuard.run(async () => {
      if (countdown.value > 0) return
      if (!isReachable(form.identity)) return tell('请输入正确的手机号或邮箱')
      try {
        await requestLoginCode(form.identity)
        tell('验证码已发送')
        startCountdown(60)
      } catch (failure) {
        tell(untoldFailure(failure, '发送失败'))
      }
    })

  const toggleMode = () => (mode.value = mode.value === 'otp' ? 'password' : 'otp')

  return {
    form,
    mode,
    agreed,
    loading,
    canSubmit,
    countdown,
    sendingCode: codeGuard.isSubmitting,
    hasWeChat: providers.includes('wechat'),
    hasApple: providers.includes('apple'),
    asksConsent: computed(() => pending.value !== undefined),
    submit,
    submitWeChat,
    submitApple,
    sendCode,
    toggleMode,
    acceptAgreements,
    refuseAgreements: () => (pending.value = undefined),
  }
}

function tell(title: string): void {
  if (title) showToast({ title })
}
