import {
  defineComponent,
  getCurrentInstance,
  getTransitionRawChildren,
  resolveTransitionHooks,
  setTransitionHooks,
  useTransitionState,
  type RendererElement,
} from 'vue'

/** `animationend` isn't fired for hidden elements, so end the animation after 500 ms at the latest. */
const maxDuration = 500

/** By page: the function that ends the running animation early. */
const moving = new WeakMap<HTMLElement, () => void>()

/** Ends the page's running animation, and adds a class until the class's own animation has ended. */
function move(page: RendererElement, name: string | undefined, done: () => void): void {
  const element = page as HTMLElement
  moving.get(element)?.()
  if (!name || element.style.display === 'none') return done()
  const onEnd = (event?: Event) => {
    if (event && event.target !== element) return
    clearTimeout(timer)
    element.removeEventListener('animationend', onEnd)
    element.classList.remove(name)
    done()
  }
  const timer = setTimeout(onEnd, maxDuration)
  moving.set(element, onEnd)
  element.classList.add(name)
  element.addEventListener('animationend', onEnd)
}

/**
 * Animates pages as they enter and leave, by adding CSS classes. Vue's TransitionGroup also measures their positions:
 * that forces a layout of all pages and delays the new page.
 */
export const PageMotion = defineComponent({
  props: {
    /** The prefix of the classes, e.g. "page-back" for `page-back-leave`. Without it there is no animation. */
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
      move(page, props.name && `${props.name}-${way}`, done)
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
