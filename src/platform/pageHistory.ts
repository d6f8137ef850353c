import type { Query } from './query'

/** What one step of the browser's history remembers of a page. */
export interface HistoryStep {
  depth: number
  path: string
  query: Query
  /** A second step for the first page, there only to be gone back from. */
  isSpare?: boolean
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
  /** Goes back to where the user was before the app. */
  leave(): void
  /** Tells that the user moved by the browser's own means, and whether it has drawn the change already. */
  listen(listener: (isDrawn: boolean) => void): void
}

/** How long to wait for a browser that never says it has arrived, as at the ends of its history. */
const arrivalLimit = 500

/** Browsers keep no more steps than this. */
const mostFrameSteps = 50

/** An iPhone moves the pages with the finger that swipes back. Older ones don't say so, nor did older Androids do it. */
const isDrawn = ({ hasUAVisualTransition = navigator.vendor.startsWith('Apple') }: PopStateEvent) =>
  hasUAVisualTransition

export function browserHistory(): PageHistory {
  let arrived: (() => void) | undefined
  /**
   * Where we are; undefined at an address that was typed by hand. Remembered here, because Safari's `history.state`
   * stays at an old step once a frame has had steps of its own.
   */
  let here = (history.state as HistoryStep | null) ?? undefined
  // In front of every other listener, so that they all find it up to date.
  window.addEventListener('popstate', (event) => (here = (event.state as HistoryStep | null) ?? undefined))

  function move(delta: number): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer)
        document.removeEventListener('load', endWithFrame, true)
        arrived = undefined
        resolve()
      }
      // A step of a frame ends with its page loaded again; our own tell by themselves.
      const endWithFrame = (event: Event) => event.target instanceof HTMLIFrameElement && end()
      const timer = setTimeout(end, arrivalLimit)
      arrived = end
      document.addEventListener('load', endWithFrame, true)
      history.go(delta)
    })
  }

  return {
    current: () => here,
    address: () => location.hash.replace(/^#\/?/, ''),
    push(step, address) {
      history.pushState(step, '', `#/${address}`)
      here = step
    },
    replace(step, address) {
      history.replaceState(step, '', `#/${address}`)
      here = step
    },
    async go(delta) {
      const start = here?.depth
      await move(delta)
      if (start === undefined || delta > 0) return
      // A web page in a frame puts steps of its own above ours; going back passes them one by one.
      const isAbove = () => (here?.depth ?? 0) > start + delta
      for (let left = mostFrameSteps; left > 0 && isAbove(); left--) await move(-1)
    },
    leave: () => history.back(),
    listen(listener) {
      window.addEventListener('popstate', (event) => {
        if (arrived) arrived()
        else listener(isDrawn(event))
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
    leave() {},
    listen() {},
  }
}
