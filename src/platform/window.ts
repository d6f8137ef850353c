import { reactive, readonly } from 'vue'
import { phoneHost } from './host'

/** The window in pixels, kept up to date. */
const size = reactive({
  width: window.innerWidth,
  height: window.innerHeight,
})

export const windowInfo = readonly(size)

type View = Pick<VisualViewport, 'height' | 'offsetTop' | 'scale'>

/** A browser's own bars come and go by less than this. */
const isKeyboardOpen = (view: View, pageHeight: number) => pageHeight - view.height * view.scale > 100

/** How far up from the page's lower end the keyboard reaches. Phones zoom into a page and move it, so both count. */
export function coveredHeight(view: View, pageHeight: number): number {
  if (!isKeyboardOpen(view, pageHeight)) return 0
  return Math.max(0, Math.round(pageHeight - view.height - view.offsetTop))
}

let wasKeyboardOpen = false
let reset: ReturnType<typeof setTimeout> | undefined

/** Some phones leave the page pushed up when the keyboard has closed. */
function putPageBack(isOpen: boolean): void {
  if (isOpen === wasKeyboardOpen) return
  wasKeyboardOpen = isOpen
  clearTimeout(reset)
  if (!isOpen) reset = setTimeout(() => window.scrollTo(0, 0), 260)
}

/** What one types into stays in sight, above the keyboard and the bar that rises with it. */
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
  putPageBack(isKeyboardOpen(view, pageHeight))
  // Not when only the page moves: that is what its user does.
  if (view.height < seenHeight) showFieldInUse()
  seenHeight = view.height
}

/** A Chinese character is as wide as its text is high, in every font; phones can enlarge all text beyond what is told. */
function measureText(): void {
  const ruler = document.createElement('span')
  ruler.style.cssText = 'position: absolute; visibility: hidden; font-size: 100px; white-space: nowrap'
  ruler.textContent = '一'
  document.body.append(ruler)
  const zoom = ruler.getBoundingClientRect().width / 100
  ruler.remove()
  if (zoom > 1) document.documentElement.style.setProperty('--text-zoom', String(zoom))
}

measureText()
window.addEventListener('resize', measure)
window.visualViewport?.addEventListener('resize', measure)
window.visualViewport?.addEventListener('scroll', measure)
document.addEventListener('focusin', showFieldInUse)

// iPhones show what is being pressed only where somebody listens to touches.
document.addEventListener('touchstart', () => {}, { passive: true })

/** The number pad of an iPhone has one sign beside the figures. In many regions that is a comma, and means the point. */
function typePoint(event: InputEvent): void {
  const { data, inputType, target } = event
  const isFigure = target instanceof HTMLInputElement && target.inputMode === 'decimal'
  if (!isFigure || inputType !== 'insertText' || data !== ',') return
  if (!/^(iPhone|iOS)/.test(phoneHost().systemInfo().system)) return
  event.preventDefault()
  document.execCommand('insertText', false, '.')
}
document.addEventListener('beforeinput', typePoint)

/** The whole screen in pixels, also where the app has only a part of it. */
export function screenSize(): { width: number; height: number } {
  return { width: screen.width, height: screen.height }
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

/** Once the next frame is on screen, or at once where nobody looks. Whoever needn't wait any more calls what comes back. */
export function afterFrame(work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const soon = () => void (timer = setTimeout(work))
  const frame = document.hidden ? undefined : requestAnimationFrame(soon)
  if (frame === undefined) soon()
  return () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}
