import { reactive, toValue, type MaybeRefOrGetter } from 'vue'

interface Options {
  /** Expanding an entry collapses the others. */
  single?: boolean
  /** All entries are expanded at first. */
  startsOpen?: MaybeRefOrGetter<boolean>
}

/** Tracks which rows or groups of a list are expanded. */
export function useExpanded({ single = false, startsOpen = false }: Options = {}) {
  /** The entries whose state differs from the initial one. */
  const changed = reactive(new Set<string>())
  const isExpanded = (key: string) => changed.has(key) !== toValue(startsOpen)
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
    reset: () => changed.clear(),
  }
}

export type ExpandedState = ReturnType<typeof useExpanded>
