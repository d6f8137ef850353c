import { findPage, type PageLifecycle } from '@/platform/pageLifecycle'

const partsOf = (page: PageLifecycle | undefined, parts: string) => [
  ...(page?.scroller.value?.closest('.page')?.querySelectorAll(parts) ?? []),
]

/** The latest save that locked each element. When an earlier save ends, the element stays locked. */
const owners = new WeakMap<Element, symbol>()

function unlock(part: Element) {
  owners.delete(part)
  part.removeAttribute('inert')
}

/** Unlocks the page after the user closed a sheet that is still saving. */
export const unlockPage = (page: PageLifecycle | undefined) =>
  partsOf(page, 'main, [role="dialog"]:not([aria-busy="true"]) > .body').forEach(unlock)

/** Older iPhones keep the keyboard open for a field that became inert, and the user could go on typing. */
function leaveLockedField() {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && activeElement.closest('[inert]')) activeElement.blur()
}

/**
 * Makes the page and its open sheets inert while saving, so that the user can't change what was confirmed. The
 * navigation bar and dialogs keep working.
 */
export function useFieldLock() {
  const page = findPage()

  /** Locks the page's fields until the returned function is called. */
  return function lockFields(): () => void {
    const open = partsOf(page, 'main, [role="dialog"] > .body').filter((part) => !part.hasAttribute('inert'))
    const save = Symbol()
    for (const part of open) {
      owners.set(part, save)
      part.setAttribute('inert', '')
    }
    // Not synchronous: a closing dialog may just have returned the focus to a field, whose handler must finish first.
    queueMicrotask(leaveLockedField)
    return () => open.filter((part) => owners.get(part) === save).forEach(unlock)
  }
}
