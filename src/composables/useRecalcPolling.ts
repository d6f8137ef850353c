import { onScopeDispose } from 'vue'
import { showToast } from '@/platform/dialogs'
import { onHide, usePage } from '@/platform/pageLife'

const interval = 2000
const longestSeries = 90

/**
 * Looks again every two seconds while the backend recomputes costs and profits, for three minutes at most.
 * It never goes on behind another page.
 */
export function useRecalcPolling(options: {
  isRecalculating: () => boolean
  reload: () => Promise<unknown>
}) {
  const page = usePage()
  let timer: ReturnType<typeof setInterval> | undefined
  let ticks = 0
  let reloading = false
  /** The series ended while its last reload ran: that answer begins no other. */
  let gaveUp = false

  function stop() {
    clearInterval(timer)
    timer = undefined
    ticks = 0
    gaveUp = false
  }

  async function tick() {
    ticks += 1
    if (!reloading) {
      reloading = true
      await options.reload().finally(() => (reloading = gaveUp = false))
    }
    if (timer === undefined) return
    if (!options.isRecalculating()) stop()
    else if (ticks >= longestSeries) {
      stop()
      gaveUp = reloading
      showToast({ title: '收益仍在计算中，稍后下拉刷新', duration: 2500 })
    }
  }

  /** After each load: goes on, begins or ends as the loaded figures ask for it. */
  function follow() {
    if (!options.isRecalculating() || !page.visible.value) stop()
    else if (!gaveUp) timer ??= setInterval(() => void tick(), interval)
  }

  onHide(stop)
  onScopeDispose(stop)
  return { follow, stop }
}
