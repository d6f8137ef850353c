import { onBeforeUnmount, onMounted, shallowRef, type Ref } from 'vue'
import { afterFrame } from '@/platform/window'

/**
 * False until the component's first frame is painted. Delays content that is slow to render and not needed at first.
 * True at once in a hidden window and with `atOnce`.
 */
export function useAfterFirstPaint(atOnce = false): Readonly<Ref<boolean>> {
  const isReady = shallowRef(atOnce || document.hidden)
  let cancel: (() => void) | undefined
  onMounted(() => {
    if (!isReady.value) cancel = afterFrame(() => (isReady.value = true))
  })
  onBeforeUnmount(() => cancel?.())
  return isReady
}
