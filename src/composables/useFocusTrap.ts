import { onBeforeUnmount, watch, type Ref } from 'vue'

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'

/** Layers that have closed, with the element that had the focus before they opened. */
const closedLayers = new WeakMap<Element, Element>()

/** If the element was in a layer that has closed, e.g. a menu, returns the one that had the focus before that. */
function findOpen(element: Element | null): Element | null {
  const layer = element?.closest('[role="dialog"], [role="alertdialog"]')
  const former = layer && closedLayers.get(layer)
  return former ? findOpen(former) : element
}

/** Restores the focus. On phones, text fields are skipped, as focusing one would open the keyboard again. */
export function returnFocus(element: Element | null): void {
  const to = findOpen(element)
  const opensKeyboard = to?.matches('input, textarea') && !window.matchMedia('(hover: hover)').matches
  if (to instanceof HTMLElement && !opensKeyboard) to.focus({ preventScroll: true })
}

/** Keeps the keyboard focus inside an open layer, and restores it when the layer closes. */
export function useFocusTrap(layer: Ref<HTMLElement | null | undefined>, isOpen: () => boolean): void {
  let before: Element | null = null

  const release = () => {
    if (layer.value && before) closedLayers.set(layer.value, before)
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
      if (!element.contains(document.activeElement)) focusLayer(element)
      element.addEventListener('keydown', (event) => {
        if (event.key === 'Tab') wrapFocus(event, element)
      })
    },
    { flush: 'post' },
  )
}

/** Focuses the field marked with `autofocus` and selects its text; without one, focuses the layer itself. */
function focusLayer(layer: HTMLElement): void {
  const field = layer.querySelector<HTMLInputElement>('input[autofocus], [autofocus] input')
  // Don't focus a masked amount: the focus would reveal it.
  if (!field || field.value.includes('****')) return layer.focus({ preventScroll: true })
  // Phones scroll the focused field above the keyboard, so the layer must already be at its final position.
  layer.style.setProperty('transition', 'none')
  layer.style.setProperty('transform', 'none', 'important')
  field.focus({ preventScroll: true })
  field.select()
  layer.style.removeProperty('transform')
  layer.getBoundingClientRect()
  layer.style.removeProperty('transition')
}

/** At the last element, Tab moves the focus to the first one. Shift+Tab does the reverse. */
function wrapFocus(event: KeyboardEvent, element: HTMLElement): void {
  const stops = [...element.querySelectorAll<HTMLElement>(focusable)].filter((stop) => stop.offsetParent)
  const edge = event.shiftKey ? stops[0] : stops.at(-1)
  if (document.activeElement !== edge && document.activeElement !== element) return
  event.preventDefault()
  ;(event.shiftKey ? stops.at(-1) : stops[0])?.focus()
}
