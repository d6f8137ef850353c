/** The key belongs to a word that is being spelled. Of the one that ends it Safari says so only by its old code. */
export const isImeComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229
