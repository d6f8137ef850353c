/**
 * Whether a key belongs to text composition, e.g. of Chinese. Safari reports the key that ends a composition only by
 * the code 229.
 */
export const isImeComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229

/** Confirms a dialog with the enter key, unless the key only ends a text composition. */
export function confirmOnEnter(event: KeyboardEvent, confirm: () => unknown): void {
  if (isImeComposing(event)) return
  // The closed dialog returns the focus to the button that opened it, and the browser would press that button.
  event.preventDefault()
  confirm()
}
