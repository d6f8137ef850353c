import { computed, markRaw, nextTick, shallowReactive, shallowRef, watch, type Component } from 'vue'
import { backPressTakers, offerBackPress } from './backPress'
import { browserHistory, type HistoryStep, type PageHistory } from './pageHistory'
import { createPageLife, type PageLife } from './pageLife'
import { formatQuery, readTarget, type Query, type QueryInput } from './query'

/** A page as the route table lists it. */
export interface Route {
  /** Without a leading slash. */
  path: string
  title: string
  load: () => Promise<Component>
  /** The place in the tab bar, for the four tab pages. */
  tab?: number
  /** The page may turn to landscape. */
  turns?: boolean
  /** The page keeps the system's navigation bar. */
  systemBar?: boolean
  /** What the page must be told: the name in its query. */
  needs?: string
}

/** A live page. One route can be on the stack several times. */
export interface PageEntry {
  id: number
  route: Route
  query: Query
  component: Component
  life: PageLife
}

export type Navigation = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

interface NavigationOptions {
  /** Keeps the query out of the address, as long ones always are. */
  private?: boolean
}

type Guard = (url: string, kind: Navigation) => boolean
type StartHook = (kind: Navigation) => void
type CompletionHook = (kind: Navigation, succeeded: boolean) => void

/** Queries beyond this stay in the history's memory: whole chart data sets travel in some. */
const longestAddress = 400

const pages = shallowReactive({
  /** Every live page, in the order in which they were opened. */
  live: [] as PageEntry[],
  /** What lies on top of one another; the last is on screen. */
  stack: [] as PageEntry[],
})

export const livePages = computed(() => pages.live)
export const topPage = computed(() => pages.stack.at(-1))
/** The code of a page is being fetched. */
export const isFetchingPage = shallowRef(false)
/** How the latest change of page came about, for the motion that explains it; undefined once the browser drew that. */
export const lastNavigation = shallowRef<Navigation | undefined>('reLaunch')

let routes = new Map<string, Route>()
let history: PageHistory
let onLoadFailed: PagesOptions['onLoadFailed']
/** How far the page on top is from the first step of the history. */
let depth = 0
let hasSpareStep = false
let pageCount = 0
/** Navigations happen one after the other, so that the history and the stack can't part. */
let queue: Promise<unknown> = Promise.resolve()
/** Pages that are being opened, by their addresses. */
const opening = new Map<string, Promise<boolean>>()
let guards: Guard[] = []
let startHooks: StartHook[] = []
let completionHooks: CompletionHook[] = []
let stopWatching = () => {}

export interface PagesOptions {
  routes: Route[]
  history?: PageHistory
  /** The code of a page could not be fetched. */
  onLoadFailed?: () => void
}

/** Sets the route table; `openFirstPage` opens a page. Whatever was open before is gone. */
export function installPages(options: PagesOptions): void {
  routes = new Map(options.routes.map((route) => [route.path, route]))
  history = options.history ?? browserHistory()
  onLoadFailed = options.onLoadFailed
  history.listen((isDrawn) => void enqueue(() => follow(isDrawn)).catch(tellFailure))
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
    () => backPressTakers(topPage.value?.id),
    () => void enqueue(keepSpareStep),
  )
}

/** Opens the page that the address names, or else the entry page. */
export async function openFirstPage(entryPath: string): Promise<void> {
  const step = history.current()
  const address = history.address()
  hasSpareStep = step?.isSpare ?? false
  depth = hasSpareStep ? 0 : (step?.depth ?? 0)
  const target = step ?? (address ? readTarget(address) : undefined)
  if (target) {
    const first = enqueue(() => open('reLaunch', target.path, target.query, {}, depth))
    if (await first.then(() => true, tellFailure)) return
  }
  await enqueue(() => open('reLaunch', entryPath, {}, {}, depth))
}

/** Asked in front of every navigation; false refuses it. Who may not go back to a page goes on from the first tab. */
export function guardNavigation(guard: Guard): void {
  guards.push(guard)
}

/** Told whenever a navigation is asked for, going back included. */
export function beforeNavigation(hook: StartHook): void {
  startHooks.push(hook)
}

/** Told after each navigation, whatever came of it. */
export function afterNavigation(hook: CompletionHook): void {
  completionHooks.push(hook)
}

// Each of these is true when the page has changed. None rejects: who taps a link has nothing to do about a refusal.

/** Opens a page on top of the current one; once, however often it is asked for while its code loads. */
export function navigateTo(url: string, query?: QueryInput, options?: NavigationOptions): Promise<boolean> {
  const { path, query: asked } = readTarget(url, query)
  const target = `${path}?${formatQuery(asked)}`
  const underway = opening.get(target)
  if (underway) return underway
  const opened = navigate('navigateTo', url, query, options).finally(() => opening.delete(target))
  opening.set(target, opened)
  return opened
}

/** Opens a page in place of the current one. */
export function redirectTo(url: string, query?: QueryInput, options?: NavigationOptions): Promise<boolean> {
  return navigate('redirectTo', url, query, options)
}

/** Closes every page, the tabs too, and opens one anew. */
export function reLaunch(url: string, query?: QueryInput, options?: NavigationOptions): Promise<boolean> {
  return navigate('reLaunch', url, query, options)
}

/** Shows a tab page, as the user left it, and closes what lies above. */
export function switchTab(url: string): Promise<boolean> {
  return navigate('switchTab', url)
}

/** Closes pages from the top; the first one stays. */
export function navigateBack(count = 1): Promise<boolean> {
  return complete('navigateBack', async () => {
    const steps = Math.min(count, depth)
    if (steps <= 0) return
    await history.go(-steps)
    await arrive(history.current(), depth - steps)
  })
}

/** Closes what lies above the newest page of a path; without one below, it takes the place of the current page. */
export function returnTo(url: string): Promise<boolean> {
  const { path } = readTarget(url)
  const above = [...pages.stack].reverse().findIndex(({ route }) => route.path === path)
  return above > 0 ? navigateBack(above) : redirectTo(url)
}

/** The user pressed back: an open sheet or the page itself may take the press, else the page closes. */
export async function pressBack(): Promise<void> {
  if (!offerBackPress(topPage.value?.id)) await closePage()
}

/** Closes the page on top; one that has nothing below it, as after a link, gives way to the first tab. */
export const closePage = () => closePageOnto(firstTab())

/** The same with a tab that the page belongs to. */
export async function closePageOnto(tab: string): Promise<void> {
  if (depth > 0) await navigateBack()
  else if (topPage.value?.route.tab === undefined) await reLaunch(tab)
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
  const succeeded = await enqueue(work).then(() => true, tellFailure)
  for (const hook of completionHooks) hook(kind, succeeded)
  return succeeded
}

function tellFailure(error: unknown): false {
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
  /** Where the history has a step for the page already. */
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
  const isHidden = options.private || text.length > longestAddress
  const address = text && !isHidden ? `${path}?${text}` : path

  if (atDepth === undefined && (kind === 'reLaunch' || kind === 'switchTab')) {
    return startOver(kind, route, query, address)
  }

  // The history has the page's step before its code is there: where the user goes meanwhile has its place, too.
  await dropSpareStep()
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
    await keepSpareStep()
    throw error
  }
}

/** A tab or a relaunch takes the place of all that is open, once its code is there. */
async function startOver(
  kind: 'reLaunch' | 'switchTab',
  route: Route,
  query: Query,
  address: string,
): Promise<void> {
  const kept = kind === 'switchTab' ? pages.live.find((page) => page.route === route) : undefined
  const page = kept ?? (await createPage(kind, route, query))
  await dropSpareStep()
  // The user may have gone back meanwhile, or to a typed address, which lies one step above.
  const above = history.current()?.depth ?? depth + 1
  if (above > 0) await history.go(-above)
  depth = 0
  const step: HistoryStep = { depth, path: route.path, query }
  history.replace(step, address)
  if (kind === 'reLaunch') {
    // What was closed for good can't be gone forward to, either.
    history.push({ ...step, depth: 1, isSpare: true }, address)
    await history.go(-1)
  }
  show(kind, [page])
}

async function createPage(kind: Navigation, route: Route, query: Query): Promise<PageEntry> {
  let component: Component
  // What is there already comes before that.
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
  return { id, route, query, component: markRaw(component), life: createPageLife(id, route, query) }
}

/** Puts a new stack on screen; pages that aren't on it any more close, but for tabs. */
function show(kind: Navigation, stack: PageEntry[], isDrawn = false): void {
  const before = topPage.value
  const top = stack.at(-1)
  const kept = kind === 'reLaunch' ? [] : pages.live.filter((page) => page.route.tab !== undefined)
  lastNavigation.value = isDrawn ? undefined : kind
  pages.live = [...new Set([...kept, ...stack])]
  pages.stack = stack
  if (before === top) return
  if (before && pages.live.includes(before)) before.life.hide()
  top?.life.show()
}

/**
 * The browser leaves the app from its first step without asking. While something that takes the back press is open
 * there, a spare step lies above it.
 */
async function keepSpareStep(): Promise<void> {
  const isNeeded = depth === 0 && backPressTakers(topPage.value?.id).length > 0
  const step = history.current()
  if (!isNeeded) await dropSpareStep()
  else if (!hasSpareStep && step) {
    history.push({ ...step, depth: 1, isSpare: true }, history.address())
    hasSpareStep = true
  }
}

async function dropSpareStep(): Promise<void> {
  if (!hasSpareStep) return
  hasSpareStep = false
  const step = history.current()
  if (!step || step.isSpare) await history.go(-1)
}

/** The user moved in the browser's history: back, forward, or to an address typed by hand. */
async function follow(isDrawn: boolean): Promise<void> {
  const step = history.current()
  if (!step) return openTypedAddress()
  if (step.isSpare) {
    hasSpareStep = true
    return keepSpareStep()
  }
  if (hasSpareStep) {
    hasSpareStep = false
    if (!offerBackPress(topPage.value?.id)) return history.leave()
    // What took the press closes with the next tick, if it closes.
    await nextTick()
    return keepSpareStep()
  }
  const steps = step.depth - depth
  if (!steps) return
  if (steps < 0 && offerBackPress(topPage.value?.id)) {
    await history.go(-steps)
    return
  }
  await arrive(step, step.depth, isDrawn)
}

/** The browser has made a step for the address, above the one of the page on top. */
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

/** Shows the page of a history step: the live one where there is one, else made anew from what the step remembers. */
async function arrive(step: HistoryStep | undefined, newDepth: number, isDrawn = false): Promise<void> {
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
  // After several steps forward nothing is known of the pages between.
  show(kind, closing === -1 ? [...pages.stack, page] : [page], isDrawn)
}
