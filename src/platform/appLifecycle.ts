import { topPage } from './pages'

export interface AppLifecycle {
  onLaunch: () => void
  /** Each time the app comes to the foreground, right after launch too. */
  onShow: () => void
  onHide: () => void
}

/** Starts the life of the app: launch and first show at once, then with the window's coming and going. */
export function startAppLifecycle(life: AppLifecycle): void {
  life.onLaunch()
  life.onShow()
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') {
      life.onShow()
      topPage.value?.lifecycle.show()
    } else {
      topPage.value?.lifecycle.hide()
      life.onHide()
    }
  })
}

/** A file of the app that is fetched when it is needed, such as a page's, didn't come. */
export function onFileMissing(listener: () => void): void {
  window.addEventListener('vite:preloadError', listener)
  window.addEventListener('error', forgetFailure, true)
}

/**
 * Safari remembers that a script which was fetched ahead didn't come, and would fail every import of it from then on, also
 * with a network. Once it was asked for in another way, it is fetched anew.
 */
function forgetFailure({ target }: Event): void {
  if (target instanceof HTMLLinkElement && target.rel === 'modulepreload') fetch(target.href).catch(() => {})
}

/** A failure that nobody caught, with its place where the browser tells it. */
export interface UncaughtError {
  kind: 'error' | 'rejection'
  error: unknown
  source?: string
  line?: number
  column?: number
}

export function onUncaughtError(listener: (failure: UncaughtError) => void): void {
  window.addEventListener('error', (event) => {
    // Only says that a size is told one frame later.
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
