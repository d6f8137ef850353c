import { beforeEach, expect, test, vi } from 'vitest'
import { expectConsole } from '../../tests/expectConsole'
import { startAppLifecycle } from './appLifecycle'
import { interceptBackPress } from './backPress'
import { memoryHistory, type PageHistory } from './pageHistory'
import {
  afterNavigation,
  guardNavigation,
  installPages,
  isFetchingPage,
  lastNavigation,
  livePages,
  navigateBack,
  navigateTo,
  openFirstPage,
  pressBack,
  redirectTo,
  reLaunch,
  switchTab,
  topPage,
  type Route,
} from './pages'

const route = (path: string, tab?: number): Route => ({
  path,
  title: path,
  tab,
  load: async () => ({ name: path }),
})
const routes = [route('home', 0), route('me', 1), route('detail'), route('settings')]

let history: PageHistory
const top = () => topPage.value!
const start = async (address = '') => {
  history = memoryHistory(address)
  installPages({ routes, history })
  await openFirstPage('home')
}

beforeEach(() => start())

test('keeps pages below the top alive, and allows a route twice in the stack', async () => {
  const home = top()
  await navigateTo('detail?id=1')
  const first = top()
  await navigateTo('/settings')
  await navigateTo('detail', { id: 2 })
  expect(top()).not.toBe(first)
  expect(top().query).toEqual({ id: '2' })
  expect(livePages.value).toHaveLength(4)

  await navigateBack(2)
  expect(top()).toBe(first)
  expect(first.lifecycle.visible.value).toBe(true)
  await navigateBack(9)
  expect(top()).toBe(home)
  expect(livePages.value).toEqual([home])
})

test('opens a page that loads slowly once, however often it is tapped', async () => {
  let finishLoading = () => {}
  const slow = {
    ...route('slow'),
    load: () => new Promise<object>((done) => (finishLoading = () => done({}))),
  }
  installPages({ routes: [...routes, slow], history: memoryHistory('') })
  await openFirstPage('home')
  const taps = [navigateTo('slow?id=1'), navigateTo('/slow', { id: 1 })]
  await vi.waitFor(() => expect(isFetchingPage.value).toBe(true))
  finishLoading()
  await Promise.all(taps)
  expect([livePages.value.length, isFetchingPage.value]).toEqual([2, false])
  await Promise.all([navigateTo('detail?id=1'), navigateTo('detail?id=2')])
  expect(livePages.value).toHaveLength(4)
})

/** Adds the route "slow", whose page is loaded when `arrive` is called; without an argument loading fails. */
function slowPages() {
  const listeners: ((isDrawn: boolean) => void)[] = []
  history = { ...memoryHistory(''), listen: (listener) => void listeners.push(listener) }
  let end = { resolve: (_: object) => {}, reject: () => {} }
  let code: Promise<object> | undefined
  const load = () => (code ??= new Promise((resolve, reject) => (end = { resolve, reject })))
  installPages({ routes: [...routes, { ...route('slow'), load }], history })
  return {
    arrive: (component?: object) => (component ? end.resolve(component) : end.reject()),
    async userGoes(delta: number, isDrawn = false) {
      await history.go(delta)
      listeners.forEach((tell) => tell(isDrawn))
    },
    userTypes(address: string) {
      history.push(undefined as never, address)
      listeners.forEach((tell) => tell(false))
    },
  }
}
const currentPlace = () => [top().route.path, history.current()?.path, history.current()?.depth]

test.each([
  ['comes after all', {}],
  ['never comes', undefined],
])('the back key returns to the previous page while one is loading, also if it %s', async (_, code) => {
  expectConsole('[Pages]')
  const { arrive, userGoes } = slowPages()
  await openFirstPage('home')
  await navigateTo('detail')
  const opened = navigateTo('slow')
  await vi.waitFor(() => expect(isFetchingPage.value).toBe(true))
  await userGoes(-1)
  arrive(code)
  expect(await opened).toBe(Boolean(code))
  await vi.waitFor(() => expect(currentPlace()).toEqual(['detail', 'detail', 1]))
  await navigateTo('settings')
  await userGoes(-1)
  await vi.waitFor(() => expect(currentPlace()).toEqual(['detail', 'detail', 1]))
})

test.each(['browser', 'app'])(
  "opens a page that is tapped again after the %s's back button stopped its loading",
  async (button) => {
    const { arrive, userGoes } = slowPages()
    await openFirstPage('home')
    await navigateTo('detail')
    void navigateTo('slow')
    await vi.waitFor(() => expect(isFetchingPage.value).toBe(true))
    if (button === 'browser') await userGoes(-1)
    else void navigateBack()
    const again = navigateTo('slow')
    arrive({})
    expect(await again).toBe(true)
    expect(currentPlace()).toEqual(['slow', 'slow', 2])
  },
)

test('two pages are tapped, and the user goes back while the first one is loading', async () => {
  const { arrive, userGoes } = slowPages()
  await openFirstPage('home')
  void navigateTo('slow')
  await vi.waitFor(() => expect(isFetchingPage.value).toBe(true))
  const opened = navigateTo('detail')
  await userGoes(-1)
  arrive({})
  await opened
  expect(currentPlace()).toEqual(['detail', 'detail', 1])
  await navigateBack()
  expect(currentPlace()).toEqual(['home', 'home', 0])
})

test("adds no animation to the phone's own back gesture", async () => {
  const { userGoes } = slowPages()
  await openFirstPage('home')
  for (const [isDrawn, motion] of [
    [true, undefined],
    [false, 'navigateBack'],
  ] as const) {
    await navigateTo('detail')
    await userGoes(-1, isDrawn)
    await vi.waitFor(() => expect(currentPlace()).toEqual(['home', 'home', 0]))
    expect(lastNavigation.value).toBe(motion)
  }
})

test('opens a URL that is entered while the app starts above the first page', async () => {
  const { arrive, userTypes } = slowPages()
  history.replace(undefined as never, 'slow')
  const started = openFirstPage('home')
  await vi.waitFor(() => expect(isFetchingPage.value).toBe(true))
  userTypes('detail?id=3')
  arrive({})
  await started
  await vi.waitFor(() => expect(currentPlace()).toEqual(['detail', 'detail', 1]))
  expect(top().query).toEqual({ id: '3' })
  await navigateBack()
  expect(currentPlace()).toEqual(['slow', 'slow', 0])
})

test('keeps the pages of tabs until a relaunch', async () => {
  const home = top()
  await switchTab('me')
  await navigateTo('detail')
  await switchTab('home')
  expect(top()).toBe(home)
  expect(livePages.value.map((page) => page.route.path)).toEqual(['home', 'me'])
  await reLaunch('home')
  expect(top()).not.toBe(home)
  expect(livePages.value).toEqual([top()])
})

test('calls the hooks of each page when it is shown or hidden', async () => {
  const messages: string[] = []
  const home = top()
  home.lifecycle.on.show.add(() => messages.push('home shows'))
  home.lifecycle.on.hide.add(() => messages.push('home hides'))
  await navigateTo('detail')
  await redirectTo('settings')
  await navigateBack()
  expect(messages).toEqual(['home hides', 'home shows'])
})

test('shows a page again when the window returns, also one that opened in the background', async () => {
  startAppLifecycle({ onLaunch() {}, onShow() {}, onHide() {} })
  const visibility = vi.spyOn(document, 'visibilityState', 'get')
  const turn = (state: DocumentVisibilityState) => {
    visibility.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  turn('hidden')
  await navigateTo('detail')
  const onShow = vi.fn()
  top().lifecycle.on.show.add(onShow)
  for (const times of [1, 2]) {
    turn('visible')
    expect(onShow).toHaveBeenCalledTimes(times)
    turn('hidden')
  }
  visibility.mockRestore()
})

test.each([
  ['an unknown page', () => navigateTo('nowhere'), 'not found'],
  ['a tab opened like a page', () => navigateTo('me'), 'is a tab page'],
  ['a page opened like a tab', () => switchTab('detail'), 'is no tab page'],
  ['a page that the guard refuses', () => navigateTo('settings?x=1'), 'refused'],
])("doesn't open %s, and tells the hooks", async (_, navigate, reason) => {
  const ends: boolean[] = []
  guardNavigation((url) => url !== '/settings')
  afterNavigation((_kind, succeeded) => ends.push(succeeded))
  const before = top()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await navigate()).toBe(false)
  expect(String(warn.mock.lastCall?.[1])).toContain(reason)
  expect(top()).toBe(before)
  expect(ends).toEqual([false])
})

test("can't go back to a refused page, nor forward to one that a relaunch has closed", async () => {
  let isSignedIn = true
  guardNavigation((url) => isSignedIn || url !== '/detail')
  await navigateTo('detail', { id: 1 })
  await navigateTo('settings')
  isSignedIn = false
  await navigateBack()
  expect([top().route.path, livePages.value.length]).toEqual(['home', 1])
  isSignedIn = true
  await history.go(1)
  expect(history.current()).toMatchObject({ path: 'home', isSpare: true })
})

test('decodes a query once, whoever has encoded it', async () => {
  const address = 'https://example.com/?a=1&b=%20'
  await navigateTo(`detail?id=a1&title=收益 100%&url=${encodeURIComponent(address)}`)
  expect(top().query).toEqual({ id: 'a1', title: '收益 100%', url: address })
  await navigateTo('detail', { title: '50%25+1', empty: undefined, zero: 0 })
  expect(top().query).toEqual({ title: '50%25+1', zero: '0' })
})

test('restores a page with its query after a reload, and back leads to the page before it', async () => {
  await navigateTo('settings')
  await navigateTo('detail', { data: 'x'.repeat(5000), id: 7 })
  expect(history.address()).toBe('detail')

  installPages({ routes, history })
  await openFirstPage('home')
  expect(top().route.path).toBe('detail')
  expect(top().query.id).toBe('7')
  await navigateBack()
  expect(top().route.path).toBe('settings')
  await navigateBack()
  expect(top().route.path).toBe('home')
})

test('opens a page by its URL, and the home tab for an unknown one', async () => {
  await start('detail?id=3')
  expect(top().query).toEqual({ id: '3' })
  await pressBack()
  expect(top().route.path).toBe('home')
  await start('nowhere')
  expect(top().route.path).toBe('home')
})

test('the back key closes the newest sheet first, then the page', async () => {
  await navigateTo('detail')
  const closed: string[] = []
  const sheet = (name: string, page = top().id) => {
    const stop = interceptBackPress(() => {
      closed.push(name)
      stop()
      return true
    }, page)
  }
  sheet('below', livePages.value[0]!.id)
  sheet('first')
  sheet('second')
  await pressBack()
  await pressBack()
  expect(closed).toEqual(['second', 'first'])
  expect(top().route.path).toBe('detail')
  await pressBack()
  expect(top().route.path).toBe('home')
})
