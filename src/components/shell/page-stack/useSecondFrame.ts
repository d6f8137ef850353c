import { onBeforeUnmount, onMounted, shallowRef, type Ref } from 'vue'
import { lastNavigation } from '@/platform/pages'

/**
 * False for the first frame of a page that somebody tapped: it comes on screen at once, and slides on while its content
 * is made. Nothing is on screen yet when the app starts.
 */
export function useSecondFrame(): Readonly<Ref<boolean>> {
  const isReady = shallowRef(lastNavigation.value === 'reLaunch' || document.hidden)
  const setReady = () => (isReady.value = true)
  let frame = 0
  let painted: ReturnType<typeof setTimeout> | undefined
  onMounted(() => {
    if (!isReady.value) frame = requestAnimationFrame(() => (painted = setTimeout(setReady)))
  })
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    clearTimeout(painted)
  })
  return isReady
}
