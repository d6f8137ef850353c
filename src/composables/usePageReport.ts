import { shallowRef, watch } from 'vue'
import { findPage, onHide, onLoad, onShow } from '@/platform/pageLifecycle'
import { analytics } from '@/utils/analytics'

interface Options {
  /** Reports only when the page loads, not each time it is shown again. */
  once?: boolean
}

/** Reports to telemetry each time the page is shown. Waits while `properties` returns undefined. */
export function usePageReport(
  pagePath: string,
  properties: () => Record<string, unknown> | undefined = () => ({}),
  { once = false }: Options = {},
): void {
  let shownAt = 0
  const isDue = shallowRef(false)
  const page = findPage()
  const markDue = () => (isDue.value = true)
  if (once) onLoad(markDue)
  onShow(() => {
    shownAt = Date.now()
    if (!once) markDue()
  })
  onHide(() => {
    if (shownAt) analytics.updatePageDuration(Math.floor((Date.now() - shownAt) / 1000))
    shownAt = 0
  })
  // Don't report a page that another page covers.
  const isInFront = () => page?.visible.value ?? true
  watch(
    () => (isDue.value && isInFront() ? properties() : undefined),
    (details) => {
      if (!details) return
      isDue.value = false
      analytics.trackPageView(pagePath, details)
    },
    { flush: 'sync' },
  )
}
