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
import { interceptBackPress, type BackHandler } from './backPress'
import type { Route } from './pages'
import type { Query } from './query'

export interface ShowEvent {
  /** False when the page comes back to the front. */
  first: boolean
}

type Listeners = Set<() => void>

/** What one page tells its components, and what they may ask of it. */
export interface PageLifecycle {
  id: number
  route: Route
  query: Query
  /** The page is on top and the app in front. */
  visible: ShallowRef<boolean>
  /** The element that scrolls the page. */
  scroller: ShallowRef<HTMLElement | undefined>
  show(): void
  hide(): void
  on: {
    show: Listeners
    hide: Listeners
    reachBottom: Listeners
    /** It was pulled down, and shows what is new. */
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

/** The page that the calling component stands on; only inside a component's setup. */
export function usePage(): PageLifecycle {
  const life = findPage()
  if (!life) throw new Error('usePage needs a component on a page')
  return life
}

/** Like `usePage`, for components that also stand outside of pages. */
export function findPage(): PageLifecycle | undefined {
  return getCurrentInstance() ? inject(pageLifecycleKey, undefined) : undefined
}

/** Once, before the page is drawn for the first time. */
export function onLoad(listener: (query: Query) => void): void {
  const { query } = usePage()
  onBeforeMount(() => listener(query))
}

/** Each time the page comes to the front, also when the app returns from the background. */
export function onShow(listener: (event: ShowEvent) => void): void {
  whenShown(usePage(), listener)
}

/** `onShow` for the frame around a page, which knows the page's life without standing on it. */
export function whenShown(life: PageLifecycle, listener: (event: ShowEvent) => void): void {
  let first = true
  const tell = () => {
    const event = { first }
    first = false
    listener(event)
  }
  onMounted(() => {
    life.on.show.add(tell)
    if (life.visible.value) tell()
  })
  onBeforeUnmount(() => life.on.show.delete(tell))
}

/** Once, when the page is drawn. */
export function onReady(listener: () => void): void {
  onMounted(() => void nextTick(listener))
}

/** Another page covers this one, or the app goes to the background. */
export function onHide(listener: () => void): void {
  subscribe(usePage().on.hide, listener)
}

/** The page closes. */
export function onUnload(listener: () => void): void {
  onBeforeUnmount(listener)
}

/** The end of the page is in sight; also when its content is shorter than the screen. */
export function onReachBottom(listener: () => void): void {
  subscribe(usePage().on.reachBottom, listener)
}

/** Takes the back press while the component is mounted; true keeps the page. */
export function onBackPress(handler: BackHandler): void {
  const page = findPage()?.id
  let stop: (() => void) | undefined
  onMounted(() => (stop = interceptBackPress(handler, page)))
  onBeforeUnmount(() => stop?.())
}

function subscribe(listeners: Listeners, listener: () => void): void {
  onMounted(() => listeners.add(listener))
  onBeforeUnmount(() => listeners.delete(listener))
}
