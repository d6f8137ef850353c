import { shallowReactive } from 'vue'

/**
 * Handlers for the back button. The app's dialogs come first, then the top page's sheets, then the page itself; the
 * newest of each first. A handler that returns true has handled the press, and the page stays.
 */

export type BackHandler = () => boolean | void

interface Entry {
  handler: BackHandler
  /** The page to which the handler belongs; undefined for handlers of the app. */
  page?: number
  /** Whether the handler closes a sheet or dialog. */
  isLayer: boolean
}

const entries = shallowReactive<Entry[]>([])

function addEntry(entry: Entry): () => void {
  entries.push(entry)
  return () => {
    const index = entries.indexOf(entry)
    if (index >= 0) entries.splice(index, 1)
  }
}

/** For an open sheet or dialog; Escape calls the handler, too. Returns a function that removes it. */
export const interceptBackPress = (handler: BackHandler, page?: number) =>
  addEntry({ handler, page, isLayer: true })

/** For a page that doesn't always close, e.g. because it returns to its previous step. */
export const interceptPageClosing = (handler: BackHandler, page?: number) =>
  addEntry({ handler, page, isLayer: false })

const priorityOf = ({ page, isLayer }: Entry) => (page === undefined ? 2 : Number(isLayer))

/** The entries of the app and of the top page, in the order in which they are called. */
const entriesOf = (topPage: number | undefined): Entry[] =>
  entries
    .filter(({ page }) => page === undefined || page === topPage)
    .reverse()
    .sort((one, other) => priorityOf(other) - priorityOf(one))

export const backPressHandlers = (topPage: number | undefined): BackHandler[] =>
  entriesOf(topPage).map(({ handler }) => handler)

/** Returns whether a handler has handled the press. */
export const dispatchBackPress = (topPage: number | undefined): boolean =>
  backPressHandlers(topPage).some((takes) => takes() === true)

/** Closes the topmost sheet or dialog, if there is one. */
export function closeTopLayer(topPage: number | undefined): void {
  entriesOf(topPage).some(({ isLayer, handler }) => isLayer && handler() === true)
}
