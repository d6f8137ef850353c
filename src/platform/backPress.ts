import { shallowReactive } from 'vue'

/**
 * Handlers for the back button. The newest open sheet or dialog comes first, then the top page. A handler that
 * returns true has handled the press, and the page stays.
 */

export type BackHandler = () => boolean | void

interface Entry {
  handler: BackHandler
  /** The page to which the handler belongs; undefined for handlers of the app. */
  page?: number
}

const entries = shallowReactive<Entry[]>([])

export function interceptBackPress(handler: BackHandler, page?: number): () => void {
  const entry: Entry = { handler, page }
  entries.push(entry)
  return () => {
    const index = entries.indexOf(entry)
    if (index >= 0) entries.splice(index, 1)
  }
}

/** The handlers of the app and of the top page, newest last. */
export function backPressHandlers(topPage: number | undefined): BackHandler[] {
  return entries
    .filter((entry) => entry.page === undefined || entry.page === topPage)
    .map((entry) => entry.handler)
}

/** Calls the handlers, newest first. Returns whether one has handled the press. */
export function dispatchBackPress(topPage: number | undefined): boolean {
  return backPressHandlers(topPage)
    .reverse()
    .some((takes) => takes() === true)
}
