import { onBeforeUnmount } from 'vue'

/** Held down long enough, `act` is called; the tap that ends it is to do nothing more. */
export function useLongPress(act: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let held = false
  let start = { x: 0, y: 0 }
  const release = () => clearTimeout(timer)
  onBeforeUnmount(release)

  return {
    wasHeld: () => held,
    handlers: {
      pointerdown({ clientX: x, clientY: y }: PointerEvent) {
        held = false
        start = { x, y }
        timer = setTimeout(() => {
          held = true
          act()
        }, 500)
      },
      /** No finger rests without a tremble; further away it pulls the page. */
      pointermove({ clientX: x, clientY: y }: PointerEvent) {
        if (Math.hypot(x - start.x, y - start.y) > 10) release()
      },
      pointerup: release,
      pointercancel: release,
    },
  }
}
