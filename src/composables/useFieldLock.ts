import { findPage, type PageLife } from '@/platform/pageLife'

const partsOf = (page: PageLife | undefined, parts: string) => [
  ...(page?.scroller.value?.closest('.page')?.querySelectorAll(parts) ?? []),
]

/** Whoever leaves a sheet while it is saved goes on with the page below. */
export const freePage = (page: PageLife | undefined) =>
  partsOf(page, 'main').forEach((part) => part.removeAttribute('inert'))

/**
 * What was confirmed is what is written: until it is, nothing changes on the page and in the sheets that lie open on it.
 * The page's bar still leads away, and what asks meanwhile can be answered.
 */
export function useFieldLock() {
  const page = findPage()

  /** Locks what can be filled in now, until the returned function is called. */
  return function lockFields(): () => void {
    const open = partsOf(page, 'main, [role="dialog"] > .body').filter((part) => !part.hasAttribute('inert'))
    for (const part of open) part.setAttribute('inert', '')
    return () => open.forEach((part) => part.removeAttribute('inert'))
  }
}
