import { computed, onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import { usePage } from '@/platform/pageLifecycle'

/** No more than a frame has time for. */
const step = 3
/** How far below the screen the next ones are drawn, in pixels. */
const ahead = 1600

/**
 * Draws a long list as far as the user can see it, and more as the end comes near. `end` marks the place behind
 * the last one drawn, `first` is how many fill a screen: the next ones come once those stand.
 */
export function useIncrementalList<T>(items: Ref<T[]>, end: Ref<HTMLElement | null>, first = 8) {
  const limit = shallowRef(first)
  const page = usePage()
  const isWhole = computed(() => items.value.length <= limit.value)

  let observer: IntersectionObserver | undefined
  const stop = () => {
    observer?.disconnect()
    observer = undefined
  }
  watch(
    end,
    (element) => {
      stop()
      if (!element || typeof IntersectionObserver === 'undefined') return
      observer = new IntersectionObserver(
        (entries) => {
          if (!entries.some((entry) => entry.isIntersecting)) return
          // Still in sight after growing, it would stay silent.
          observer?.unobserve(element)
          limit.value += step
          requestAnimationFrame(() => observer?.observe(element))
        },
        { root: page.scroller.value ?? null, rootMargin: `${ahead}px 0px` },
      )
      observer.observe(element)
    },
    { flush: 'post', immediate: true },
  )
  onBeforeUnmount(stop)

  return { drawn: computed(() => items.value.slice(0, limit.value)), isWhole }
}
