import { onBeforeUnmount } from 'vue'

/** Calls `act` on a long press. */
export function useLongPress(act: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let held = false
  let start = { x: 0, y: 0 }
  const release = () => clearTimeout(timer)
  onBeforeUnmount(release)

  return {
    /** Whether a click only ends a long press. Clicks with the keyboard, whose `detail` is 0, always count. */
    endsLongPress: ({ detail }: MouseEvent) => held && detail > 0,
    handlers: {
      pointerdown({ clientX: x, clientY: y }: PointerEvent) {
        // A second finger restarts the long press.
        release()
        held = false
        start = { x, y }
        timer = setTimeout(() => {
          held = true
          act()
        }, 500)
      },
      /** Fingers tremble: only a movement of more than 10 pixels means that the user scrolls. */
      pointermove({ clientX: x, clientY: y }: PointerEvent) {
        if (Math.hypot(x - start.x, y - start.y) > 10) release()
      },
      pointerup: release,
      pointercancel: release,
    },
  }
}
