import type { Query } from './query'

/** What one step of the browser's history remembers of a page. */
export interface HistoryStep {
  depth: number
  path: string
  query: Query
}

/** The browser's history as the page stack uses it; tests bring one that lives in memory. */
export interface PageHistory {
  current(): HistoryStep | undefined
  /** The address after the "#", for a page that was opened by a link. */
  address(): string
  push(step: HistoryStep, address: string): void
  replace(step: HistoryStep, address: string): void
  /** Resolves when the browser has arrived; the listener isn't told. */
  go(delta: number): Promise<void>
  /** Tells of steps that the user took with the browser's own keys. */
  listen(listener: (step: HistoryStep | undefined) => void): void
}

/** How long to wait for a browser that never says it has arrived, as at the ends of its history. */
const arrivalLimit = 500

export function browserHistory(): PageHistory {
  let arrived: (() => void) | undefined
  return {
    current: () => (history.state as HistoryStep | null) ?? undefined,
    address: () => location.hash.replace(/^#\/?/, ''),
    push: (step, address) => history.pushState(step, '', `#/${address}`),
    replace: (step, address) => history.replaceState(step, '', `#/${address}`),
    go: (delta) =>
      new Promise((resolve) => {
        const timer = setTimeout(() => arrived?.(), arrivalLimit)
        arrived = () => {
          clearTimeout(timer)
          arrived = undefined
          resolve()
        }
        history.go(delta)
      }),
    listen(listener) {
      window.addEventListener('popstate', (event) => {
        if (arrived) arrived()
        else listener((event.state as HistoryStep | null) ?? undefined)
      })
    },
  }
}

export function memoryHistory(start = ''): PageHistory {
  const steps: { step?: HistoryStep; address: string }[] = [{ address: start }]
  let at = 0
  return {
    current: () => steps[at]?.step,
    address: () => steps[at]?.address ?? '',
    push(step, address) {
      steps.splice(++at, steps.length, { step, address })
    },
    replace(step, address) {
      steps[at] = { step, address }
    },
    async go(delta) {
      at = Math.min(Math.max(at + delta, 0), steps.length - 1)
    },
    listen() {},
  }
}
