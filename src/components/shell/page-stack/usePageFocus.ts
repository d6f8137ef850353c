import { nextTick, onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import { returnFocus } from '@/composables/useFocusTrap'
import { afterFrame } from '@/platform/window'

/**
 * Moves the focus to a newly opened page, and back to where it was when the user returns to a page. This guides
 * keyboard and screen reader users.
 */
export function usePageFocus(frame: Readonly<Ref<HTMLElement | null>>, inFront: () => boolean): void {
  let lastFocused: Element | null = null

  /** Whether the focus is neither in the page nor in a dialog above it. */
  const isFocusFree = () => {
    const { activeElement } = document
    return (
      !activeElement ||
      activeElement === document.body ||
      activeElement.closest('[inert], [aria-hidden="true"]') !== null
    )
  }

  function focusPage() {
    if (isFocusFree()) returnFocus(lastFocused)
    if (isFocusFree()) frame.value?.focus({ preventScroll: true })
  }

  // After the first frame, because `focus` forces a layout.
  let cancel: (() => void) | undefined
  onMounted(() => (cancel = afterFrame(() => inFront() && focusPage())))
  onBeforeUnmount(() => cancel?.())
  watch(inFront, (isInFront) => {
    if (!isInFront)
      lastFocused = frame.value?.contains(document.activeElement) ? document.activeElement : null
  })
  // After rendering, because hidden elements can't be focused.
  watch(inFront, (isInFront) => isInFront && nextTick(focusPage), { flush: 'post' })
}
