import { reactive, readonly } from 'vue'

/** The window in pixels, kept up to date. */
const size = reactive({
  width: window.innerWidth,
  height: window.innerHeight,
  /** What the on-screen keyboard covers: it pans the page and never squeezes it. */
  keyboardHeight: 0,
})

export const windowInfo = readonly(size)

/** How far up from the page's lower end the keyboard reaches. Phones zoom into a page and move it, so both count. */
export function coveredHeight(
  view: Pick<VisualViewport, 'height' | 'offsetTop' | 'scale'>,
  pageHeight: number,
): number {
  // A browser's own bars come and go by less than this.
  const isOpen = pageHeight - view.height * view.scale > 100
  return isOpen ? Math.max(0, Math.round(pageHeight - view.height - view.offsetTop)) : 0
}

let statusBar: number | undefined

function measure(): void {
  statusBar = undefined
  size.width = window.innerWidth
  size.height = window.innerHeight
  const view = window.visualViewport
  size.keyboardHeight = view ? coveredHeight(view, document.documentElement.clientHeight) : 0
  document.documentElement.style.setProperty('--keyboard', `${size.keyboardHeight}px`)
}

window.addEventListener('resize', measure)
window.visualViewport?.addEventListener('resize', measure)
window.visualViewport?.addEventListener('scroll', measure)

// iPhones show what is being pressed only where somebody listens to touches.
document.addEventListener('touchstart', () => {}, { passive: true })

/** The whole screen in pixels, also where the app has only a part of it. */
export function screenSize(): { width: number; height: number } {
  return { width: screen.width, height: screen.height }
}

/** Puts the page back in its place: some phones leave it pushed up when the keyboard closes. */
export function fillScreen(): void {
  window.scrollTo(0, 0)
}

/** The pixels that the status bar takes at the top of the screen. Reading them lays out all pages, so once has to do. */
export function statusBarHeight(): number {
  statusBar ??=
    Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--safe-top')) || 0
  return statusBar
}

/** Once what the user waits for is done; not every browser tells when that is. */
export function whenIdle(work: () => void): void {
  if ('requestIdleCallback' in window) window.requestIdleCallback(work, { timeout: 500 })
  else setTimeout(work, 50)
}
