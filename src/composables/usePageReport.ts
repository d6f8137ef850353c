import { onHide, onShow } from '@/platform/pageLife'
import { analytics } from '@/utils/analytics'

/** Tells telemetry each time the page is shown, and for how long. */
export function usePageReport(pagePath: string, properties?: () => Record<string, unknown>): void {
  let shownAt = 0
  onShow(() => {
    shownAt = Date.now()
    analytics.trackPageView(pagePath, properties?.())
  })
  onHide(() => {
    if (shownAt) analytics.updatePageDuration(Math.floor((Date.now() - shownAt) / 1000))
    shownAt = 0
  })
}
