import { shallowReactive } from 'vue'

/**
 * Who takes a press of the back key. The newest open sheet or dialog comes first, then the page on top;
 * a handler that returns true has taken the press, and the page stays.
 */

export type BackHandler = () => boolean | void

interface Entry {
  handler: BackHandler
  /** The page that the handler belongs to; absent for what belongs to the app. */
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

/** Everybody who is visible and would be asked, newest last. */
export function backPressHandlers(topPage: number | undefined): BackHandler[] {
  return entries
    .filter((entry) => entry.page === undefined || entry.page === topPage)
    .map((entry) => entry.handler)
}

/** Offers the press, newest first; true when somebody took it. */
export function dispatchBackPress(topPage: number | undefined): boolean {
  return backPressHandlers(topPage)
    .reverse()
    .some((takes) => takes() === true)
}
