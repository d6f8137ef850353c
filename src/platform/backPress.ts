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

const entries: Entry[] = []

export function takeBackPress(handler: BackHandler, page?: number): () => void {
  const entry: Entry = { handler, page }
  entries.push(entry)
  return () => {
    const index = entries.indexOf(entry)
    if (index >= 0) entries.splice(index, 1)
  }
}

/** Offers the press to everybody who is visible, newest first; true when somebody took it. */
export function offerBackPress(topPage: number | undefined): boolean {
  return entries
    .filter((entry) => entry.page === undefined || entry.page === topPage)
    .reverse()
    .some((entry) => entry.handler() === true)
}
