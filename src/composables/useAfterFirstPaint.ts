import { onBeforeUnmount, onMounted, shallowRef, type Ref } from 'vue'
import { afterFrame } from '@/platform/window'

/**
 * False until the first frame with this component is on screen: what takes long to make, and isn't looked at first, waits
 * for that. Where nobody looks, and with `atOnce`, nothing waits.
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
