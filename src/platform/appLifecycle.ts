import { topPage } from './pages'

export interface AppLifecycle {
  onLaunch: () => void
  /** Runs each time the app comes to the foreground, also after the start. */
  onShow: () => void
  onHide: () => void
}

/** Calls `onLaunch` and `onShow` at once, then `onShow` and `onHide` whenever the window is shown or hidden. */
export function startAppLifecycle(lifecycle: AppLifecycle): void {
  lifecycle.onLaunch()
  lifecycle.onShow()
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') {
      lifecycle.onShow()
      // A page that opened while the window was hidden still counts as shown, but its data may be old.
      topPage.value?.lifecycle.hide()
      topPage.value?.lifecycle.show()
    } else {
      topPage.value?.lifecycle.hide()
      lifecycle.onHide()
    }
  })
}

/** Calls the listener when a lazily loaded file, e.g. a page's code, couldn't be loaded. */
export function onFileMissing(listener: () => void): void {
  window.addEventListener('vite:preloadError', listener)
}

export interface UncaughtError {
  kind: 'error' | 'rejection'
  error: unknown
  source?: string
  line?: number
  column?: number
}

export function onUncaughtError(listener: (failure: UncaughtError) => void): void {
  window.addEventListener('error', (event) => {
    // Harmless: the browser reports a size one frame later.
    if (event.message.startsWith('ResizeObserver loop')) return
    listener({
      kind: 'error',
      error: event.error ?? event.message,
      source: event.filename,
      line: event.lineno,
      column: event.colno,
    })
  })
  window.addEventListener('unhandledrejection', (event) =>
    listener({ kind: 'rejection', error: event.reason }),
  )
}
