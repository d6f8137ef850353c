import {
  getCurrentInstance,
  inject,
  nextTick,
  onBeforeMount,
  onBeforeUnmount,
  onMounted,
  shallowRef,
  type InjectionKey,
  type ShallowRef,
} from 'vue'
import { interceptPageClosing, type BackHandler } from './backPress'
import type { Route } from './pages'
import type { Query } from './query'

export interface ShowEvent {
  /** False if the page is shown again. */
  first: boolean
}

type Listeners<Event = void> = Set<(event: Event) => void>

export interface ReachEvent {
  /** The user hasn't scrolled to the end: it was in view already, and the page's height has changed. */
  wasInView: boolean
}

/** The state and events of one page, for its components. */
export interface PageLifecycle {
  id: number
  route: Route
  query: Query
  /** Whether the page is on top and the app in the foreground. */
  visible: ShallowRef<boolean>
  /** The element that scrolls the page. */
  scroller: ShallowRef<HTMLElement | undefined>
  show(): void
  hide(): void
  on: {
    show: Listeners
    hide: Listeners
    reachBottom: Listeners<ReachEvent>
    /** Fires when the user has pulled the page down to refresh it. */
    refreshed: Listeners
  }
}

export const pageLifecycleKey: InjectionKey<PageLifecycle> = Symbol('page life')

export function createPageLifecycle(id: number, route: Route, query: Query): PageLifecycle {
  const visible = shallowRef(true)
  const on: PageLifecycle['on'] = {
    show: new Set(),
    hide: new Set(),
    reachBottom: new Set(),
    refreshed: new Set(),
  }
  const change = (value: boolean, listeners: Listeners) => {
    if (visible.value === value) return
    visible.value = value
    for (const listener of [...listeners]) listener()
  }
  return {
    id,
    route,
    query,
    visible,
    scroller: shallowRef(),
    show: () => change(true, on.show),
    hide: () => change(false, on.hide),
    on,
  }
}

/** The page of the calling component. Call it in the component's setup. */
export function usePage(): PageLifecycle {
  const lifecycle = findPage()
  if (!lifecycle) throw new Error('usePage needs a component on a page')
  return lifecycle
}

/** Like `usePage`, but returns undefined for components outside of pages. */
export function findPage(): PageLifecycle | undefined {
  return getCurrentInstance() ? inject(pageLifecycleKey, undefined) : undefined
}

/** Runs once, before the page is first rendered. */
export function onLoad(listener: (query: Query) => void): void {
  const { query } = usePage()
  onBeforeMount(() => listener(query))
}

/** Runs each time the page is shown, also when the app returns to the foreground. */
export function onShow(listener: (event: ShowEvent) => void): void {
  whenShown(usePage(), listener)
}

/** Like `onShow`, for code outside of the page, e.g. its theme. */
export function whenShown(lifecycle: PageLifecycle, listener: (event: ShowEvent) => void): void {
  let first = true
  const notify = () => {
    const event = { first }
    first = false
    listener(event)
  }
  onMounted(() => {
    lifecycle.on.show.add(notify)
    if (lifecycle.visible.value) notify()
  })
  onBeforeUnmount(() => lifecycle.on.show.delete(notify))
}

/** Runs once, after the page was first rendered. */
export function onReady(listener: () => void): void {
  onMounted(() => void nextTick(listener))
}

/** Runs when another page covers this one, or the app goes to the background. */
export function onHide(listener: () => void): void {
  subscribe(usePage().on.hide, listener)
}

/** Runs when the page closes. */
export function onUnload(listener: () => void): void {
  onBeforeUnmount(listener)
}

/** Runs when the end of the page is in view, also if the content is shorter than the screen. */
export function onReachBottom(listener: (event: ReachEvent) => void): void {
  subscribe(usePage().on.reachBottom, listener)
}

/** Handles the back button while the component is mounted; return true to keep the page open. */
export function onBackPress(handler: BackHandler): void {
  const page = findPage()?.id
  let stop: (() => void) | undefined
  onMounted(() => (stop = interceptPageClosing(handler, page)))
  onBeforeUnmount(() => stop?.())
}

function subscribe<Event>(listeners: Listeners<Event>, listener: (event: Event) => void): void {
  onMounted(() => listeners.add(listener))
  onBeforeUnmount(() => listeners.delete(listener))
}
