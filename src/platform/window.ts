import { reactive, readonly } from 'vue'
import { phoneHost } from './host'

/** The window's size in pixels, kept up to date. */
const size = reactive({
  width: window.innerWidth,
  height: window.innerHeight,
})

export const windowInfo = readonly(size)

type View = Pick<VisualViewport, 'height' | 'offsetTop' | 'scale'>

/** A keyboard covers more than 100 px, the browser's own bars less. */
const isKeyboardOpen = (view: View, pageHeight: number) => pageHeight - view.height * view.scale > 100

/**
 * The height of the page that the keyboard covers. Phones also zoom and scroll the page, so both are taken into
 * account.
 */
export function coveredHeight(view: View, pageHeight: number): number {
  if (!isKeyboardOpen(view, pageHeight)) return 0
  return Math.max(0, Math.round(pageHeight - view.height - view.offsetTop))
}

let wasKeyboardOpen = false
let reset: ReturnType<typeof setTimeout> | undefined

/** Some phones don't scroll the page back when the keyboard closes. */
function resetPageScroll(isOpen: boolean): void {
  if (isOpen === wasKeyboardOpen) return
  wasKeyboardOpen = isOpen
  clearTimeout(reset)
  if (!isOpen) reset = setTimeout(() => window.scrollTo(0, 0), 260)
}

/** Scrolls the focused field into view, above the keyboard and the footer that rises with it. */
export function showFieldInUse(): void {
  const { activeElement: field } = document
  if (wasKeyboardOpen && field?.matches('input, textarea')) field.scrollIntoView({ block: 'nearest' })
}

let statusBar: number | undefined
let seenHeight = window.visualViewport?.height ?? 0

function measure(): void {
  statusBar = undefined
  size.width = window.innerWidth
  size.height = window.innerHeight
  const view = window.visualViewport
  const pageHeight = document.documentElement.clientHeight
  const covered = view ? coveredHeight(view, pageHeight) : 0
  document.documentElement.style.setProperty('--keyboard', `${covered}px`)
  if (!view) return
  resetPageScroll(isKeyboardOpen(view, pageHeight))
  // Don't scroll if the height is unchanged: the user has moved the page.
  if (view.height < seenHeight) showFieldInUse()
  seenHeight = view.height
}

/** Measures how much the phone enlarges text: a Chinese character is as wide as its font size. */
function measureText(): void {
  const ruler = document.createElement('span')
  ruler.style.cssText = 'position: absolute; visibility: hidden; font-size: 100px; white-space: nowrap'
  ruler.textContent = '一'
  document.body.append(ruler)
  const zoom = ruler.getBoundingClientRect().width / 100
  ruler.remove()
  if (zoom > 1) document.documentElement.style.setProperty('--text-zoom', String(zoom))
  // Slightly larger text fits without changing the layout.
  document.documentElement.toggleAttribute('data-large-text', zoom > 1.1)
}

measureText()
window.addEventListener('resize', measure)
window.visualViewport?.addEventListener('resize', measure)
window.visualViewport?.addEventListener('scroll', measure)
document.addEventListener('focusin', showFieldInUse)

// iPhones apply `:active` styles only if the page has a touch listener.
document.addEventListener('touchstart', () => {}, { passive: true })

/** In many regions, an iPhone's number pad has a comma instead of a point: convert it. */
function typePoint(event: InputEvent): void {
  const { data, inputType, target } = event
  const isFigure = target instanceof HTMLInputElement && target.inputMode === 'decimal'
  if (!isFigure || inputType !== 'insertText' || data !== ',') return
  if (!/^(iPhone|iOS)/.test(phoneHost().systemInfo().system)) return
  event.preventDefault()
  document.execCommand('insertText', false, '.')
}
document.addEventListener('beforeinput', typePoint)

/** The whole screen in pixels, also if the app uses only a part of it. */
export function screenSize(): { width: number; height: number } {
  return { width: screen.width, height: screen.height }
}

/** The height of the status bar in pixels. Cached, because reading it forces a layout. */
export function statusBarHeight(): number {
  statusBar ??=
    Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--safe-top')) || 0
  return statusBar
}

/** Calls `work` when the browser is idle, or after a short delay if the browser doesn't report that. */
export function whenIdle(work: () => void): void {
  if ('requestIdleCallback' in window) window.requestIdleCallback(work, { timeout: 500 })
  else setTimeout(work, 50)
}

/**
 * Calls `work` after the next frame was painted, or soon if the window is hidden. Returns a function that cancels the
 * call.
 */
export function afterFrame(work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const schedule = () => void (timer = setTimeout(work))
  const frame = document.hidden ? undefined : requestAnimationFrame(schedule)
  if (frame === undefined) schedule()
  return () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}
