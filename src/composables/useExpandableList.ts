import { shallowReactive } from 'vue'

/** Shows the first entries of a long list, and more on request. */
export function useExpandableList({ initialCount = 5, batchSize = 5 } = {}) {
  const state = shallowReactive({ visibleCount: initialCount })
  return {
    state,
    getVisibleList: <Item>(list: Item[] | undefined): Item[] => (list ?? []).slice(0, state.visibleCount),
    showMore: () => void (state.visibleCount += batchSize),
    collapseAll: () => void (state.visibleCount = initialCount),
  }
}
