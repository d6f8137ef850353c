import { shallowRef, watch } from 'vue'
import { findPage, onHide, onLoad, onShow } from '@/platform/pageLifecycle'
import { analytics } from '@/utils/analytics'

interface Options {
  /** As the page loads, and not when it comes back to the front. */
  once?: boolean
}

/**
 * Tells telemetry each time the page is shown, and for how long. While `properties` gives nothing, there is still
 * something to wait for.
 */
export function usePageReport(
  pagePath: string,
  properties: () => Record<string, unknown> | undefined = () => ({}),
  { once = false }: Options = {},
): void {
  let shownAt = 0
  const isDue = shallowRef(false)
  const page = findPage()
  const tell = () => (isDue.value = true)
  if (once) onLoad(tell)
  onShow(() => {
    shownAt = Date.now()
    if (!once) tell()
  })
  onHide(() => {
    if (shownAt) analytics.updatePageDuration(Math.floor((Date.now() - shownAt) / 1000))
    shownAt = 0
  })
  // What another page covers by now isn't what its user sees.
  const isInFront = () => page?.visible.value ?? true
  watch(
    () => (isDue.value && isInFront() ? properties() : undefined),
    (known) => {
      if (!known) return
      isDue.value = false
      analytics.trackPageView(pagePath, known)
    },
    { flush: 'sync' },
  )
}
