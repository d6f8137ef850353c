import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import type { AssetScope } from '@/api/scope'
import { filterByTags, type TagFilterResponse } from '@/api/tags'
import { useQuery } from '@/composables/useQuery'
import { filterParams, keyOf, type Condition, type Relation } from '@/services/tags/tagFilter'
import { analytics } from '@/utils/analytics'

/** Debounces the search while the user types, in milliseconds. */
const typingPause = 300

/**
 * Searches holdings by text or by tags; a new search of one kind resets the other. Only searches by tags are limited
 * to `scope`.
 */
export function useHoldingSearch(scope?: AssetScope) {
  const text = shallowRef('')
  const keyword = shallowRef('')
  const conditions = shallowRef<Condition[]>([])
  const relation = shallowRef<Relation>('and')

  let timer: ReturnType<typeof setTimeout> | undefined
  function searchWord() {
    clearTimeout(timer)
    keyword.value = text.value.trim()
    if (!keyword.value) return
    conditions.value = []
    relation.value = 'and'
  }
  watch(text, () => {
    clearTimeout(timer)
    timer = setTimeout(searchWord, typingPause)
  })
  onScopeDispose(() => clearTimeout(timer))

  function searchTags(chosen: Condition[], by: Relation = relation.value) {
    conditions.value = chosen
    relation.value = by
    if (!chosen.length) return
    text.value = ''
    keyword.value = ''
  }

  const params = computed(() => {
    const body = filterParams(keyword.value, conditions.value, relation.value, scope)
    return body && { body }
  })
  const query = useQuery(filterByTags, () => params.value)

  /** Keeps the previous results while the next search is running. */
  const latest = shallowRef<TagFilterResponse>()
  watch(
    () => params.value && query.data.value,
    (found) => {
      if (found || !params.value) latest.value = found
    },
    { immediate: true },
  )
  watch(
    () => (query.data.value ? query.shown.value : undefined),
    (searched) => {
      if (!searched) return
      const word = searched.body.keyword ?? ''
      analytics.track('asset_tag_filter_search', {
        mode: word ? 'keyword' : 'tag',
        has_keyword: word !== '',
        keyword_len: word.length,
        tag_count: conditions.value.length,
        relation: relation.value,
        result_count: query.data.value?.total ?? 0,
      })
    },
  )

  const found = computed(() => {
    if (query.data.value) return query.data.value
    const stays = params.value && query.state.value !== 'failed' && latest.value?.items.length
    return stays ? latest.value : undefined
  })

  return {
    text,
    keyword,
    conditions,
    relation,
    searchWord,
    searchTags,
    drop: (condition: Condition) =>
      searchTags(conditions.value.filter((each) => keyOf(each) !== keyOf(condition))),
    hasSearch: computed(() => params.value !== undefined),
    found,
    query: { ...query, data: found },
  }
}
