import { onScopeDispose, shallowRef } from 'vue'
import { showToast } from '@/platform/dialogs'

/** A refresh this long shows that it runs. */
const patience = 1500

/** Tells of loads that run behind figures already on screen: slow ones turn a sign, failed ones say so once. */
export function useBackgroundRefresh() {
  const isSlow = shallowRef(false)
  const hasFailed = shallowRef(false)
  let tellsFailure = true
  let timer: ReturnType<typeof setTimeout> | undefined

  function begin() {
    clearTimeout(timer)
    timer = setTimeout(() => (isSlow.value = true), patience)
  }

  function end(succeeded: boolean) {
    clearTimeout(timer)
    isSlow.value = false
    hasFailed.value = !succeeded
    if (!succeeded && tellsFailure) showToast({ title: '刷新失败，可下拉重试' })
    tellsFailure = succeeded
  }

  /** The user asks for another try, or another user is here: a failure is news again. */
  function rearm() {
    clearTimeout(timer)
    isSlow.value = false
    hasFailed.value = false
    tellsFailure = true
  }

  onScopeDispose(() => clearTimeout(timer))
  return { isSlow, hasFailed, begin, end, rearm }
}
