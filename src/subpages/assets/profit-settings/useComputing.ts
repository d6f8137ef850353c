import { onScopeDispose, shallowRef } from 'vue'

const maxPolls = 15
const pause = 800

/**
 * After a figure was switched on, polls until the backend has calculated it, at most 15 times. Pauses while a change
 * by the user is being saved, as the response would undo it on screen, and stops when the page closes.
 */
export function useComputing(isComputed: () => Promise<boolean>, isChanging: () => boolean) {
  const isComputing = shallowRef(false)
  let round = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop() {
    round += 1
    clearTimeout(timer)
    isComputing.value = false
  }
  onScopeDispose(stop)

  async function start() {
    stop()
    const currentRound = round
    const wait = () => new Promise((resolve) => (timer = setTimeout(resolve, pause)))
    isComputing.value = true
    for (let polls = 0; polls < maxPolls;) {
      if (!isChanging()) {
        polls += 1
        const isReady = await isComputed().catch(() => false)
        if (currentRound !== round) return
        if (isReady) break
      }
      await wait()
      if (currentRound !== round) return
    }
    isComputing.value = false
  }

  return { isComputing, start, stop }
}
