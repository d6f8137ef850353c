import { topPage } from './pages'

export interface AppLife {
  onLaunch: () => void
  /** Each time the app comes to the foreground, right after launch too. */
  onShow: () => void
  onHide: () => void
}

/** Starts the life of the app: launch and first show at once, then with the window's coming and going. */
export function startAppLife(life: AppLife): void {
  life.onLaunch()
  life.onShow()
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') {
      life.onShow()
      topPage.value?.life.show()
    } else {
      topPage.value?.life.hide()
      life.onHide()
    }
  })
}

/** Reports failures that nobody caught. */
export function onUncaughtError(listener: (error: unknown) => void): void {
  window.addEventListener('error', (event) => listener(event.error ?? event.message))
  window.addEventListener('unhandledrejection', (event) => listener(event.reason))
}
