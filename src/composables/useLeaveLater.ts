import { onBeforeUnmount } from 'vue'
import { onShow, usePage } from '@/platform/pageLifecycle'
import { closePage } from '@/platform/pages'
import { useFieldLock } from './useFieldLock'

/**
 * "Back after the message" belongs to the page that asked for it: it closes nothing else when the user
 * has left already, and waits while another page lies on top. What is filled in is done with.
 */
export function useLeaveLater(delay = 1500) {
  const { visible } = usePage()
  const lockFields = useFieldLock()
  let unlock: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let due: (() => unknown) | undefined

  const leave = () => {
    if (!visible.value) return
    unlock?.()
    void due?.()
    due = undefined
  }
  onShow(() => due && !timer && leave())
  onBeforeUnmount(() => clearTimeout(timer))

  /** Goes back, or where the page says instead. */
  return function leaveLater(go: () => unknown = closePage): void {
    clearTimeout(timer)
    unlock?.()
    unlock = lockFields()
    due = go
    timer = setTimeout(() => {
      timer = undefined
      leave()
    }, delay)
  }
}
