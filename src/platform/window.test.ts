import { afterEach, expect, test, vi } from 'vitest'
import { coveredHeight } from './window'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test.each([
  ['nothing is covered', { height: 800, offsetTop: 0, scale: 1 }, 0],
  ['the browser shows its own bar', { height: 740, offsetTop: 0, scale: 1 }, 0],
  ['the keyboard is open', { height: 500, offsetTop: 0, scale: 1 }, 300],
  ['the phone has moved the page up above the keyboard', { height: 500, offsetTop: 240, scale: 1 }, 60],
  ['the phone has moved the page up all the way', { height: 500, offsetTop: 300, scale: 1 }, 0],
  ['two fingers zoomed in', { height: 400, offsetTop: 100, scale: 2 }, 0],
  ['the phone zoomed in on the field above the keyboard', { height: 400, offsetTop: 50, scale: 1.25 }, 350],
])('%s', (_, view, covered) => expect(coveredHeight(view, 800)).toBe(covered))

test('moves a page back after the keyboard has closed, not while it is open', async () => {
  vi.useFakeTimers()
  const view = Object.assign(new EventTarget(), { height: 800, offsetTop: 0, scale: 1 })
  const scrollTo = vi.fn()
  vi.stubGlobal('visualViewport', view)
  vi.stubGlobal('scrollTo', scrollTo)
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(800)
  vi.resetModules()
  await import('./window')
  const resizeView = (height: number, offsetTop: number) => {
    Object.assign(view, { height, offsetTop }).dispatchEvent(new Event('resize'))
    vi.runAllTimers()
  }

  resizeView(500, 0)
  resizeView(500, 300)
  expect(scrollTo).not.toHaveBeenCalled()
  resizeView(800, 24)
  expect(scrollTo.mock.calls).toEqual([[0, 0]])
})
