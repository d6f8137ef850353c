import { onBeforeUnmount } from 'vue'
import { onShow, usePage } from '@/platform/pageLifecycle'
import { closePage } from '@/platform/pages'
import { useFieldLock } from './useFieldLock'

/**
 * Closes the page after a delay, so that the user can read a message. Does nothing if the user has left already, and
 * waits while another page covers this one. The fields are locked meanwhile.
 */
export function useLeaveLater(delay = 1500) {
  const { visible } = usePage()
  const lockFields = useFieldLock()
  let unlock: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let due: (() => unknown) | undefined
  let isClosed = false

  const leave = () => {
    if (!visible.value) return
    unlock?.()
    void due?.()
    due = undefined
  }
  onShow(() => due && !timer && leave())
  onBeforeUnmount(() => {
    isClosed = true
    clearTimeout(timer)
  })

  return function leaveLater(go: () => unknown = closePage): void {
    // The user may have left while a dialog was open.
    if (isClosed) return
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
