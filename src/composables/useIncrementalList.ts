import { computed, onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import { usePage } from '@/platform/pageLifecycle'

/** Items added per frame; more would drop frames. */
const step = 3
/** How far below the screen items are rendered in advance, in pixels. */
const ahead = 1600

/**
 * Renders a long list in steps as the user scrolls. `end` is an element after the last rendered item; `first` is the
 * number of items that fill a screen.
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
          // The observer reports only changes. Observe again, in case the end is still in view.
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

  return {
    drawn: computed(() => items.value.slice(0, limit.value)),
    isWhole,
    /** Renders all items up to this one, to scroll to it. */
    renderTo: (item: T) => void (limit.value = Math.max(limit.value, items.value.indexOf(item) + 1)),
  }
}
