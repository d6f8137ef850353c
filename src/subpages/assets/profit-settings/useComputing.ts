import { onScopeDispose, shallowRef } from 'vue'

const mostLooks = 15
const pause = 800

/**
 * After a figure was switched on: looks again and again until it is there, or it has been looked for often enough.
 * Nothing is asked once the page is gone, nor while a change of the user's is on its way, which the answer would undo.
 */
export function useComputing(look: () => Promise<boolean>, isChanging: () => boolean) {
  const isComputing = shallowRef(false)
  let turn = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop() {
    turn += 1
    clearTimeout(timer)
    isComputing.value = false
  }
  onScopeDispose(stop)

  async function start() {
    stop()
    const mine = turn
    const rest = () => new Promise((resolve) => (timer = setTimeout(resolve, pause)))
    isComputing.value = true
    for (let looks = 0; looks < mostLooks;) {
      if (!isChanging()) {
        looks += 1
        const isThere = await look().catch(() => false)
        if (mine !== turn) return
        if (isThere) break
      }
      await rest()
      if (mine !== turn) return
    }
    isComputing.value = false
  }

  return { isComputing, start, stop }
}
