import { nextTick, onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import { returnFocus } from '@/composables/useFocusTrap'
import { afterFrame } from '@/platform/window'

/**
 * The keyboard and screen readers follow the user from page to page: a new page begins at its top, one that comes
 * back goes on where it was left.
 */
export function usePageFocus(frame: Readonly<Ref<HTMLElement | null>>, inFront: () => boolean): void {
  let left: Element | null = null

  /** False when the page, or a dialog above it, has taken the focus for itself. */
  const isFocusFree = () => {
    const { activeElement } = document
    return (
      !activeElement ||
      activeElement === document.body ||
      activeElement.closest('[inert], [aria-hidden="true"]') !== null
    )
  }

  function enter() {
    if (isFocusFree()) returnFocus(left)
    if (isFocusFree()) frame.value?.focus({ preventScroll: true })
  }

  // The browser lays out the page for it, which needn't keep the first frame waiting.
  let cancel: (() => void) | undefined
  onMounted(() => (cancel = afterFrame(() => inFront() && enter())))
  onBeforeUnmount(() => cancel?.())
  watch(inFront, (isInFront) => {
    if (!isInFront) left = frame.value?.contains(document.activeElement) ? document.activeElement : null
  })
  // A hidden element takes no focus until it is shown again.
  watch(inFront, (isInFront) => isInFront && nextTick(enter), { flush: 'post' })
}
