import { shallowReactive } from 'vue'

/** A long list that shows its first entries, and more of them on request. */
export function useExpandableList({ initialCount = 5, batchSize = 5 } = {}) {
  const state = shallowReactive({ visibleCount: initialCount })
  return {
    state,
    getVisibleList: <Item>(list: Item[] | undefined): Item[] => (list ?? []).slice(0, state.visibleCount),
    showMore: () => void (state.visibleCount += batchSize),
    collapseAll: () => void (state.visibleCount = initialCount),
  }
}
