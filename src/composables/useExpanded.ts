import { reactive, toValue, type MaybeRefOrGetter } from 'vue'

interface Options {
  /** Opening one folds the others. */
  single?: boolean
  /** The list begins with all of them open. */
  startsOpen?: MaybeRefOrGetter<boolean>
}

/** Which rows or groups of a list show what they are made of. */
export function useExpanded({ single = false, startsOpen = false }: Options = {}) {
  /** Those that aren't as the list began. */
  const changed = reactive(new Set<string>())
  const isExpanded = (key: string) => changed.has(key) !== toValue(startsOpen)
  /** Tells whether it is open now. */
  function toggle(key: string): boolean {
    if (!changed.delete(key)) {
      if (single) changed.clear()
      changed.add(key)
    }
    return isExpanded(key)
  }
  return {
    isExpanded,
    toggle,
    expand: (key: string) => void (isExpanded(key) || toggle(key)),
    /** All as at the beginning. */
    reset: () => changed.clear(),
  }
}

export type ExpandedState = ReturnType<typeof useExpanded>
