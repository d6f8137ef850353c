import {
  defineComponent,
  getCurrentInstance,
  getTransitionRawChildren,
  resolveTransitionHooks,
  setTransitionHooks,
  useTransitionState,
  type RendererElement,
} from 'vue'

/** A page that nobody sees tells no end of its motion. */
const longest = 500

/** What ends the motion of a page before its time. */
const moving = new WeakMap<HTMLElement, () => void>()

/** Puts the class on a page until the animation that it brings has ended. */
function move(page: RendererElement, name: string, done: () => void): void {
  const element = page as HTMLElement
  moving.get(element)?.()
  if (element.style.display === 'none') return done()
  const onEnd = (event?: Event) => {
    if (event && event.target !== element) return
    clearTimeout(timer)
    element.removeEventListener('animationend', onEnd)
    element.classList.remove(name)
    done()
  }
  const timer = setTimeout(onEnd, longest)
  moving.set(element, onEnd)
  element.classList.add(name)
  element.addEventListener('animationend', onEnd)
}

/**
 * Lets the pages in it move as they come and go, by animations that are named in the style sheet. Vue's own group also
 * looks where each of them stands, and has all of them laid out for that while a tap waits for its page.
 */
export const PageMotion = defineComponent({
  props: {
    /** Of the classes, as "page-back" of `page-back-leave`; without one they change at once. */
    name: { type: String, default: '' },
  },
  emits: {
    enter: (_page: Element) => true,
    leave: (_page: Element) => true,
    left: (_page: Element) => true,
  },
  setup(props, { slots, emit }) {
    const instance = getCurrentInstance()!
    const state = useTransitionState()
    const start = (page: RendererElement, way: 'enter' | 'leave', done: () => void) =>
      props.name ? move(page, `${props.name}-${way}`, done) : done()
    const hooks = {
      onBeforeEnter: (page: RendererElement) => emit('enter', page as Element),
      onEnter: (page: RendererElement, done: () => void) => start(page, 'enter', done),
      onBeforeLeave: (page: RendererElement) => emit('leave', page as Element),
      onLeave: (page: RendererElement, done: () => void) => start(page, 'leave', done),
      onAfterLeave: (page: RendererElement) => emit('left', page as Element),
    }
    return () => {
      const pages = getTransitionRawChildren(slots.default?.() ?? [], true)
      for (const page of pages) setTransitionHooks(page, resolveTransitionHooks(page, hooks, state, instance))
      return pages
    }
  },
})
