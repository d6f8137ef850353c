import { findPage, type PageLifecycle } from '@/platform/pageLifecycle'

const partsOf = (page: PageLifecycle | undefined, parts: string) => [
  ...(page?.scroller.value?.closest('.page')?.querySelectorAll(parts) ?? []),
]

/** Of each locked part the save that locked it last: an earlier one doesn't free it. */
const owners = new WeakMap<Element, symbol>()

function free(part: Element) {
  owners.delete(part)
  part.removeAttribute('inert')
}

/** Whoever leaves a sheet while it is saved goes on with what lies below. */
export const freePage = (page: PageLifecycle | undefined) =>
  partsOf(page, 'main, [role="dialog"]:not([aria-busy="true"]) > .body').forEach(free)

/**
 * What was confirmed is what is written: until it is, nothing changes on the page and in the sheets that lie open on it.
 * The page's bar still leads away, and what asks meanwhile can be answered.
 */
export function useFieldLock() {
  const page = findPage()

  /** Locks what can be filled in now, until the returned function is called. */
  return function lockFields(): () => void {
    const open = partsOf(page, 'main, [role="dialog"] > .body').filter((part) => !part.hasAttribute('inert'))
    const save = Symbol()
    for (const part of open) {
      owners.set(part, save)
      part.setAttribute('inert', '')
    }
    return () => open.filter((part) => owners.get(part) === save).forEach(free)
  }
}
