import { reactive } from 'vue'

/** Which rows of a list show what they are made of. With `single` opening one folds the others. */
export function useUnfolded({ single = false } = {}) {
  const unfolded = reactive(new Set<string>())
  return {
    isUnfolded: (key: string) => unfolded.has(key),
    /** Tells whether the row is open now. */
    toggle(key: string): boolean {
      if (unfolded.delete(key)) return false
      if (single) unfolded.clear()
      unfolded.add(key)
      return true
    },
    fold: () => unfolded.clear(),
  }
}
