import { onBeforeUnmount, watch, type Ref } from 'vue'

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'

/** Puts the focus back where it was; on a phone not into a text field, whose keyboard would jump up again. */
export function returnFocus(to: Element | null): void {
  const opensKeyboard = to?.matches('input, textarea') && !window.matchMedia('(hover: hover)').matches
  if (to instanceof HTMLElement && !opensKeyboard) to.focus({ preventScroll: true })
}

/** Keeps the keyboard's focus inside an open layer, and gives it back when the layer closes. */
export function useFocusTrap(layer: Ref<HTMLElement | null | undefined>, isOpen: () => boolean): void {
  let before: Element | null = null

  const release = () => {
    returnFocus(before)
    before = null
  }

  watch(
    isOpen,
    (open) => {
      if (open) before = document.activeElement
      else release()
    },
    { immediate: true },
  )
  onBeforeUnmount(release)

  watch(
    layer,
    (element) => {
      if (!element) return
      if (!element.contains(document.activeElement)) takeFocus(element)
      element.addEventListener('keydown', (event) => {
        if (event.key === 'Tab') turnAround(event, element)
      })
    },
    { flush: 'post' },
  )
}

/** What is marked with `autofocus` has the focus as the layer opens, ready to be typed over; else the layer itself. */
function takeFocus(layer: HTMLElement): void {
  const field = layer.querySelector<HTMLInputElement>('input[autofocus], [autofocus] input')
  // A hidden amount waits for its user, as the focus would show it.
  if (!field || field.value.includes('****')) return layer.focus({ preventScroll: true })
  // The phone moves what it will type into above its keyboard, so it has to find it where the layer will stand.
  layer.style.setProperty('transition', 'none')
  layer.style.setProperty('transform', 'none', 'important')
  field.focus({ preventScroll: true })
  field.select()
  layer.style.removeProperty('transform')
  layer.getBoundingClientRect()
  layer.style.removeProperty('transition')
}

/** From the last stop the focus goes on to the first, and back. */
function turnAround(event: KeyboardEvent, element: HTMLElement): void {
  const stops = [...element.querySelectorAll<HTMLElement>(focusable)].filter((stop) => stop.offsetParent)
  const edge = event.shiftKey ? stops[0] : stops.at(-1)
  if (document.activeElement !== edge && document.activeElement !== element) return
  event.preventDefault()
  ;(event.shiftKey ? stops.at(-1) : stops[0])?.focus()
}
