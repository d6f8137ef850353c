import { computed, markRaw, nextTick, shallowReactive, shallowRef, watch, type Component } from 'vue'
import { backPressHandlers, dispatchBackPress } from './backPress'
import { browserHistory, type HistoryStep, type PageHistory } from './pageHistory'
import { createPageLifecycle, type PageLifecycle } from './pageLifecycle'
import { formatQuery, readTarget, type Query, type QueryInput } from './query'

export interface Route {
  /** Without a leading slash. */
  path: string
  title: string
  load: () => Promise<Component>
  /** Its index in the tab bar, for the four tab pages. */
  tab?: number
  /** May rotate to landscape. */
  rotates?: boolean
  /** Keeps the system's navigation bar. */
  systemBar?: boolean
  /** The query parameter without which the page can't show anything. */
  needs?: string
}

/** An open page. One route can be on the stack several times. */
export interface PageEntry {
  id: number
  route: Route
  query: Query
  component: Component
  lifecycle: PageLifecycle
}

export type Navigation = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

interface NavigationOptions {
  /** Keeps the query out of the URL, as is always done with long ones. */
  private?: boolean
}

type Guard = (url: string, kind: Navigation) => boolean
type StartHook = (kind: Navigation) => void
type CompletionHook = (kind: Navigation, succeeded: boolean) => void

/** Longer queries are kept in `history.state` instead of the URL: some carry a whole chart's data. */
const maxUrlLength = 400

const pages = shallowReactive({
  /** All mounted pages: the stack, and tabs that aren't on it. */
  live: [] as PageEntry[],
  /** From bottom to top: the last page is on screen. */
  stack: [] as PageEntry[],
})

export const livePages = computed(() => pages.live)
export const topPage = computed(() => pages.stack.at(-1))
/** Whether a page's code is loading. */
export const isFetchingPage = shallowRef(false)
/** The latest navigation, for its transition; undefined if the browser has animated it, e.g. after a swipe back. */
export const lastNavigation = shallowRef<Navigation | undefined>('reLaunch')

let routes = new Map<string, Route>()
let history: PageHistory
let onLoadFailed: PagesOptions['onLoadFailed']
/** The number of history entries below the top page. */
let depth = 0
let hasSpareStep = false
let pageCount = 0
/** Runs navigations one at a time, so that the browser's history and the stack stay in sync. */
let queue: Promise<unknown> = Promise.resolve()
/** Pages that are being opened, by URL. Emptied when the user goes back, as that closes them again. */
const opening = new Map<string, Promise<boolean>>()
let guards: Guard[] = []
let startHooks: StartHook[] = []
let completionHooks: CompletionHook[] = []
let stopWatching = () => {}

export interface PagesOptions {
  routes: Route[]
  history?: PageHistory
  /** Called if a page's code couldn't be loaded. */
  onLoadFailed?: () => void
}

/** Sets the route table and closes all pages; `openFirstPage` opens the first one. */
export function installPages(options: PagesOptions): void {
  routes = new Map(options.routes.map((route) => [route.path, route]))
  history = options.history ?? browserHistory()
  onLoadFailed = options.onLoadFailed
  history.listen((isDrawn) => {
    opening.clear()
    void enqueue(() => onHistoryNavigation(isDrawn)).catch(showLoadError)
  })
  guards = []
  startHooks = []
  completionHooks = []
  opening.clear()
  depth = 0
  hasSpareStep = false
  pages.live = []
  pages.stack = []
  stopWatching()
  stopWatching = watch(
    () => backPressHandlers(topPage.value?.id),
    () => void enqueue(addSpareStep),
  )
}

/** Opens the page in the URL, or else the entry page. */
export async function openFirstPage(entryPath: string): Promise<void> {
  const step = history.current()
  const address = history.address()
  hasSpareStep = step?.isSpare ?? false
  depth = hasSpareStep ? 0 : (step?.depth ?? 0)
  const target = step ?? (address ? readTarget(address) : undefined)
  if (target) {
    const first = enqueue(() => open('reLaunch', target.path, target.query, {}, depth))
    if (await first.then(() => true, showLoadError)) return
  }
  await enqueue(() => open('reLaunch', entryPath, {}, {}, depth))
}

/** Calls the guard before every navigation; false blocks it. If going back is blocked, the first tab opens. */
export function guardNavigation(guard: Guard): void {
  guards.push(guard)
}

/** Calls the hook when a navigation is requested, including going back. */
export function beforeNavigation(hook: StartHook): void {
  startHooks.push(hook)
}

/** Calls the hook after every navigation, also a failed one. */
export function afterNavigation(hook: CompletionHook): void {
  completionHooks.push(hook)
}

// The functions below resolve to whether the page changed. They never reject, so that links needn't handle errors.

/** Opens a page on top of the current one. Repeated calls while its code loads open it only once. */
export function navigateTo(url: string, query?: QueryInput, options?: NavigationOptions): Promise<boolean> {
  const { path, query: targetQuery } = readTarget(url, query)
  const target = `${path}?${formatQuery(targetQuery)}`
  const underway = opening.get(target)
  if (underway) return underway
  const opened = navigate('navigateTo', url, query, options).finally(() => {
    if (opening.get(target) === opened) opening.delete(target)
  })
  opening.set(target, opened)
  return opened
}

/** Replaces the current page. */
export function redirectTo(url: string, query?: QueryInput, options?: NavigationOptions): Promise<boolean> {
  return navigate('redirectTo', url, query, options)
}

/** Closes all pages, including tabs, and opens a new one. */
export function reLaunch(url: string, query?: QueryInput, options?: NavigationOptions): Promise<boolean> {
  return navigate('reLaunch', url, query, options)
}

/** Shows a tab page as the user left it, and closes all pages above it. */
export function switchTab(url: string): Promise<boolean> {
  return navigate('switchTab', url)
}

/** Closes the top `count` pages, but never the first one. */
export function navigateBack(count = 1): Promise<boolean> {
  opening.clear()
  return complete('navigateBack', async () => {
    const steps = Math.min(count, depth)
    if (steps <= 0) return
    await history.go(-steps)
    await showHistoryEntry(history.current(), depth - steps)
  })
}

/** Goes back to the latest page with this path; if there is none, replaces the current page with it. */
export function returnTo(url: string): Promise<boolean> {
  const { path } = readTarget(url)
  const above = [...pages.stack].reverse().findIndex(({ route }) => route.path === path)
  return above > 0 ? navigateBack(above) : redirectTo(url)
}

/** The user pressed back: closes an open sheet, lets the page handle it, or closes the page. */
export async function pressBack(): Promise<void> {
  if (!dispatchBackPress(topPage.value?.id)) await closePage()
}

/** Closes the top page. If there is none below, e.g. after opening a link, shows the first tab. */
export const closePage = () => closePages(1)
/** Closes the top `count` pages, like `closePage`. */
export const closePages = (count: number) => closePageOnto(firstTab(), count)

/** Like `closePages`, but shows `tab` if there is no page below. */
export async function closePageOnto(tab: string, count = 1): Promise<void> {
  if (depth > 0) await navigateBack(count)
  else if (topPage.value?.route.tab === undefined) await reLaunch(tab)
}

/**
 * Resolves when no step in the browser's history is pending, e.g. one that follows a closed dialog. Such a step would
 * stop the browser from loading the app again.
 */
export async function historySettled(): Promise<void> {
  await nextTick()
  await queue
}

function firstTab(): string {
  return [...routes.values()].find((route) => route.tab === 0)?.path ?? ''
}

function navigate(
  kind: Navigation,
  url: string,
  query?: QueryInput,
  options: NavigationOptions = {},
): Promise<boolean> {
  return complete(kind, async () => {
    const target = readTarget(url, query)
    await open(kind, target.path, target.query, options)
  })
}

async function complete(kind: Navigation, work: () => Promise<void>): Promise<boolean> {
  for (const hook of startHooks) hook(kind)
  const succeeded = await enqueue(work).then(() => true, showLoadError)
  for (const hook of completionHooks) hook(kind, succeeded)
  return succeeded
}

function showLoadError(error: unknown): false {
  console.warn('[Pages]', error)
  return false
}

function enqueue<T>(work: () => Promise<T>): Promise<T> {
  const result = queue.then(work)
  queue = result.catch(() => {})
  return result
}

async function open(
  kind: Navigation,
  path: string,
  query: Query,
  options: NavigationOptions,
  /** The depth of the page's history entry, if it already has one. */
  atDepth?: number,
): Promise<void> {
  if (!guards.every((guard) => guard(`/${path}`, kind))) throw new Error(`"${path}" is refused`)
  const route = routes.get(path)
  if (!route) throw new Error(`page "${path}" is not found`)
  if (kind === 'switchTab' && route.tab === undefined) throw new Error(`"${path}" is no tab page`)
  if ((kind === 'navigateTo' || kind === 'redirectTo') && route.tab !== undefined) {
    throw new Error(`"${path}" is a tab page`)
  }
  const text = formatQuery(query)
  const isHidden = options.private || text.length > maxUrlLength
  const address = text && !isHidden ? `${path}?${text}` : path

  if (atDepth === undefined && (kind === 'reLaunch' || kind === 'switchTab')) {
    return startOver(kind, route, query, address)
  }

  // Add the history entry before the page's code has loaded, as the user may go back or forward meanwhile.
  await removeSpareStep()
  await catchUp()
  const before = { depth, step: history.current(), address: history.address() }
  depth = atDepth ?? (kind === 'navigateTo' ? depth + 1 : depth)
  const step: HistoryStep = { depth, path, query }
  if (kind === 'navigateTo' && atDepth === undefined) history.push(step, address)
  else history.replace(step, address)
  try {
    const page = await createPage(kind, route, query)
    const covered =
      kind === 'navigateTo' ? pages.stack : kind === 'redirectTo' ? pages.stack.slice(0, -1) : []
    show(kind, [...covered, page])
  } catch (error) {
    depth = before.depth
    if (history.current() === step) {
      if (kind === 'navigateTo') await history.go(-1)
      else if (before.step) history.replace(before.step, before.address)
    }
    await addSpareStep()
    throw error
  }
}

/** If the user went back while an earlier page was loading, closes that page before the next one opens. */
async function catchUp(): Promise<void> {
  const step = history.current()
  if (step && step.depth < depth) await showHistoryEntry(step, step.depth)
}

/** Replaces all open pages with one, once its code has loaded. */
async function startOver(
  kind: 'reLaunch' | 'switchTab',
  route: Route,
  query: Query,
  address: string,
): Promise<void> {
  const existing = kind === 'switchTab' ? pages.live.find((page) => page.route === route) : undefined
  const page = existing ?? (await createPage(kind, route, query))
  await removeSpareStep()
  // Meanwhile the user may have gone back, or typed a URL, which adds a history entry of its own.
  const above = history.current()?.depth ?? depth + 1
  if (above > 0) await history.go(-above)
  depth = 0
  const step: HistoryStep = { depth, path: route.path, query }
  history.replace(step, address)
  if (kind === 'reLaunch') {
    // Overwrite the forward entries, so that the closed pages can't be reached again.
    history.push({ ...step, depth: 1, isSpare: true }, address)
    await history.go(-1)
  }
  show(kind, [page])
}

async function createPage(kind: Navigation, route: Route, query: Query): Promise<PageEntry> {
  let component: Component
  // Delayed, so that code that is loaded already shows no loading indicator.
  const timer = setTimeout(() => (isFetchingPage.value = true))
  try {
    component = await route.load()
  } catch (error) {
    console.error('[Pages] loading failed:', route.path, error)
    onLoadFailed?.()
    throw new Error(`the code of "${route.path}" did not come`, { cause: error })
  } finally {
    clearTimeout(timer)
    isFetchingPage.value = false
  }
  const id = ++pageCount
  return { id, route, query, component: markRaw(component), lifecycle: createPageLifecycle(id, route, query) }
}

/** Shows a new stack, and closes the pages that are no longer on it. Tabs stay mounted, except after `reLaunch`. */
function show(kind: Navigation, stack: PageEntry[], isDrawn = false): void {
  const before = topPage.value
  const top = stack.at(-1)
  const tabPages = kind === 'reLaunch' ? [] : pages.live.filter((page) => page.route.tab !== undefined)
  lastNavigation.value = isDrawn ? undefined : kind
  pages.live = [...new Set([...tabPages, ...stack])]
  pages.stack = stack
  if (before === top) return
  if (before && pages.live.includes(before)) before.lifecycle.hide()
  top?.lifecycle.show()
}

/**
 * At the first history entry, going back leaves the app, and can't be prevented. While a sheet is open there, a spare
 * entry above it catches the back press, which then closes the sheet.
 */
async function addSpareStep(): Promise<void> {
  const isNeeded = depth === 0 && backPressHandlers(topPage.value?.id).length > 0
  const step = history.current()
  if (!isNeeded) await removeSpareStep()
  else if (!hasSpareStep && step) {
    history.push({ ...step, depth: 1, isSpare: true }, history.address())
    hasSpareStep = true
  }
}

async function removeSpareStep(): Promise<void> {
  if (!hasSpareStep) return
  hasSpareStep = false
  const step = history.current()
  if (!step || step.isSpare) await history.go(-1)
}

/** The user navigated in the browser: back, forward, or by typing a URL. */
async function onHistoryNavigation(isDrawn: boolean): Promise<void> {
  const step = history.current()
  if (!step) return openTypedAddress()
  if (step.isSpare) {
    hasSpareStep = true
    return addSpareStep()
  }
  if (hasSpareStep) {
    hasSpareStep = false
    if (!dispatchBackPress(topPage.value?.id)) return history.leave()
    // Wait until the sheet has closed: if it stays open, it needs a new spare entry.
    await nextTick()
    return addSpareStep()
  }
  const steps = step.depth - depth
  if (!steps) return
  if (steps < 0 && dispatchBackPress(topPage.value?.id)) {
    await history.go(-steps)
    return
  }
  await showHistoryEntry(step, step.depth, isDrawn)
}

/** Opens the URL that the user typed. The browser has already added a history entry for it. */
async function openTypedAddress(): Promise<void> {
  const { path, query } = readTarget(history.address())
  const isTab = routes.get(path)?.tab !== undefined
  try {
    if (isTab) await open('reLaunch', path, query, {})
    else await open('navigateTo', path, query, {}, depth + 1)
  } catch (error) {
    if (!history.current()) await history.go(-1)
    throw error
  }
}

/** Shows the page of a history entry: the open one, or a new one with the same query. */
async function showHistoryEntry(
  step: HistoryStep | undefined,
  newDepth: number,
  isDrawn = false,
): Promise<void> {
  const closing = depth - newDepth
  const kind = closing > 0 ? 'navigateBack' : 'navigateTo'
  const below = closing > 0 ? pages.stack.slice(0, -closing) : []
  depth = newDepth
  const route = below.at(-1)?.route ?? routes.get(step?.path ?? '')
  if (!route || !guards.every((guard) => guard(`/${route.path}`, kind))) {
    return open('reLaunch', firstTab(), {}, {})
  }
  if (below.length) return show(kind, below, isDrawn)
  const live = pages.live.find((page) => page.route === route && route.tab !== undefined)
  const page = live ?? (await createPage(kind, route, step?.query ?? {}))
  // After going forward several entries, the pages in between are unknown: put only this page on the stack.
  show(kind, closing === -1 ? [...pages.stack, page] : [page], isDrawn)
}
