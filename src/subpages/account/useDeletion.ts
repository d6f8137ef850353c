import { computed, shallowRef } from 'vue'
import { deleteMe, getMe, type AccountDeletion } from '@/api/account'
import { showDialog, showToast } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import { reLaunch } from '@/platform/pages'
import { failureReason } from '@/services/account/signIn'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call, interactiveTimeout, isOutcomeUnknown } from '@/utils/call'
import { forgetUser } from '@/utils/forgetUser'
import { serverReason, showInfo } from '@/utils/toast'

/** Deletes the user's account, and their data on this device. */
export function useDeletion() {
  const user = useUserStore()
  const isBusy = shallowRef(false)
  /** True only after the user has confirmed. */
  const isDeleting = shallowRef(false)
  const isDeleted = shallowRef(false)
  /**
   * Whether an earlier request may have succeeded without a response. Then 401 means that the account is deleted, not
   * that the session has expired.
   */
  let mayBeGone = false
  const isSubmitDisabled = computed(() => isBusy.value || isDeleted.value)

  async function remove(body: AccountDeletion): Promise<void> {
    if (isSubmitDisabled.value) return
    isBusy.value = true
    try {
      isDeleting.value = await isConfirmed()
      if (isDeleting.value) isDeleted.value = await send(body)
    } finally {
      isBusy.value = isDeleting.value = false
    }
    if (!isDeleted.value) return
    const former = user.userInfo
    showToast({ title: '账户已注销' })
    user.logout()
    // Leave whatever page is open, as all pages belong to the deleted account.
    setTimeout(() => void reLaunch('/pages/login/login'), 1500)
    await forgetUser(former)
  }

  async function send(body: AccountDeletion): Promise<boolean> {
    await analytics.flushNow()
    try {
      const quietly = {
        errorDisplay: 'silent',
        timeout: interactiveTimeout,
        skipAuthHandler: mayBeGone,
      } as const
      await call(deleteMe, { body }, quietly)
      return true
    } catch (failure) {
      mayBeGone ||= isOutcomeUnknown(failure)
      if (mayBeGone && (await isUnknown())) return true
      const status = statusOf(failure) ?? 0
      const details = { verification_type: body.verification_type, status, reason: failureReason(failure) }
      analytics.track('delete_fail', details, { immediate: true })
      if (status !== 401) showInfo(serverReason(failure) || '注销失败')
      return false
    }
  }

  return { remove, isDeleting, isSubmitDisabled }
}

async function isConfirmed(): Promise<boolean> {
  const { confirm } = await showDialog({
    title: '最终确认',
    content: '注销后无法恢复，确定要继续吗？',
    confirmText: '确认注销',
    cancelText: '取消',
    danger: true,
  })
  return confirm
}

/** Whether the backend no longer knows the user. */
const isUnknown = () =>
  call(getMe, {}, { errorDisplay: 'silent', skipAuthHandler: true }).then(
    () => false,
    (failure) => statusOf(failure) === 401,
  )
