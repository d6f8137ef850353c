import { afterEach, expect, test, vi } from 'vitest'
import { browserHistory } from './pageHistory'

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test("goes back past a frame's history steps in browsers that report an outdated state", async () => {
  vi.useFakeTimers()
  const pages = browserHistory()
  const step = (depth: number) => ({ depth, path: 'pages/my/my', query: {} })
  pages.replace(step(0), 'pages/my/my')
  pages.push(step(1), 'pages/my/my')
  vi.spyOn(history, 'state', 'get').mockReturnValue(step(1))

  // The first two history steps belong to the embedded frame and cause no event here.
  const go = vi.spyOn(history, 'go').mockImplementation(() => {
    if (go.mock.calls.length > 2) window.dispatchEvent(new PopStateEvent('popstate', { state: step(0) }))
  })
  pages.listen(() => {})
  const arrival = pages.go(-1)
  await vi.advanceTimersByTimeAsync(60_000)
  await arrival

  expect(go).toHaveBeenCalledTimes(3)
  expect(pages.current()).toEqual(step(0))
})

test.each([true, false])(
  'says whether the browser has animated the step itself: %s',
  (hasUAVisualTransition) => {
    const events = vi.fn()
    browserHistory().listen(events)
    window.dispatchEvent(Object.assign(new PopStateEvent('popstate'), { hasUAVisualTransition }))
    expect(events).toHaveBeenCalledWith(hasUAVisualTransition)
  },
)
