import type { Query } from './query'

/** The `history.state` of a page's history entry. */
export interface HistoryStep {
  depth: number
  path: string
  query: Query
  /** An extra entry above the first page, which catches the back button; see `addSpareStep` in pages.ts. */
  isSpare?: boolean
}

/** The browser's history, as the page stack uses it. Tests use one in memory. */
export interface PageHistory {
  current(): HistoryStep | undefined
  /** The part of the URL after "#", for pages opened by a link. */
  address(): string
  push(step: HistoryStep, address: string): void
  replace(step: HistoryStep, address: string): void
  /** Resolves when the browser has arrived at the entry. Doesn't call the listener. */
  go(delta: number): Promise<void>
  /** Goes back to the page before the app. */
  leave(): void
  /** Called when the user navigates in the browser; `isDrawn` if the browser has already animated the change. */
  listen(listener: (isDrawn: boolean) => void): void
}

/** How long to wait for the browser to arrive, in ms: at the ends of its history, it reports nothing. */
const arrivalLimit = 500

/** Browsers keep at most this many history entries. */
const maxFrameSteps = 50

/**
 * Whether the browser has animated the navigation, as iPhones do while the user swipes back. Old browsers don't
 * report it; among them, only iPhones animate it.
 */
const isDrawn = ({ hasUAVisualTransition = navigator.vendor.startsWith('Apple') }: PopStateEvent) =>
  hasUAVisualTransition

export function browserHistory(): PageHistory {
  let arrived: (() => void) | undefined
  /**
   * The current entry; undefined for a URL that the user typed. Tracked here, because Safari's `history.state` is
   * outdated after navigation inside a frame.
   */
  let here = (history.state as HistoryStep | null) ?? undefined
  // Registered before all other listeners, so that they see the current entry.
  window.addEventListener('popstate', (event) => (here = (event.state as HistoryStep | null) ?? undefined))

  function move(delta: number): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer)
        document.removeEventListener('load', endWithFrame, true)
        arrived = undefined
        resolve()
      }
      // After a step inside a frame, the frame's page loads again; after a step of the app, `popstate` fires.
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
      // A web page in a frame adds its own history entries above the app's: go back one by one.
      const isAbove = () => (here?.depth ?? 0) > start + delta
      for (let stepsLeft = maxFrameSteps; stepsLeft > 0 && isAbove(); stepsLeft--) await move(-1)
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
