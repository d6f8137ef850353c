import { onScopeDispose, readonly, shallowRef } from 'vue'

/**
 * Counts down in whole seconds, e.g. until a code can be sent again. It uses the clock, so late timer ticks don't
 * extend it.
 */
export function useCountdown() {
  const countdown = shallowRef(0)
  let timer: ReturnType<typeof setInterval> | undefined

  function stop() {
    clearInterval(timer)
    countdown.value = 0
  }

  function start(seconds = 60) {
    stop()
    const deadline = Date.now() + seconds * 1000
    countdown.value = seconds
    timer = setInterval(() => {
      countdown.value = Math.max(0, Math.ceil((deadline - Date.now()) / 1000))
      if (countdown.value === 0) stop()
    }, 1000)
  }

  onScopeDispose(stop)
  return { countdown: readonly(countdown), start, stop }
}
