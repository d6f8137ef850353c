/**
 * Whether a key belongs to text composition, e.g. of Chinese. Safari reports the key that ends a composition only by
 * the code 229.
 */
export const isImeComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229
