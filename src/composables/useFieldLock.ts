import { findPage } from '@/platform/pageLife'

/**
 * What was confirmed is what is written: until it is, nothing changes on the page and in the sheets that lie open on it.
 * The page's bar still leads away, and what asks meanwhile can be answered.
 */
export function useFieldLock() {
  const page = findPage()

  /** Locks what can be filled in now, until the returned function is called. */
  return function lockFields(): () => void {
    const frame = page?.scroller.value?.closest('.page')
    const open = [...(frame?.querySelectorAll('main, [role="dialog"] > .body') ?? [])].filter(
      (part) => !part.hasAttribute('inert'),
    )
    for (const part of open) part.setAttribute('inert', '')
    return () => open.forEach((part) => part.removeAttribute('inert'))
  }
}
