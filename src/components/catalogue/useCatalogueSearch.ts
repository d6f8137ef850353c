import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { searchInstruments } from '@/api/catalogue'
import { useQuery } from '@/composables/useQuery'
import { isSearchable, searchLimit } from '@/services/catalogue/catalogue'
import { analytics } from '@/utils/analytics'
import { showError } from '@/utils/toast'

const typingPause = 500

/** Searches the catalogue while the user types. Results always belong to the current keyword. */
export function useCatalogueSearch(pause = typingPause) {
  const keyword = ref('')
  const text = computed(() => keyword.value.trim())
  /** The keyword after the user has paused; empty as soon as they type again. */
  const searched = shallowRef('')
  let timer: ReturnType<typeof setTimeout> | undefined

  const query = useQuery(
    searchInstruments,
    () => (isSearchable(searched.value) ? { keyword: searched.value, limit: searchLimit } : undefined),
    { staleTime: 60_000 },
  )
  const found = computed(() => query.data.value ?? [])
  const state = computed(() => {
    if (!isSearchable(text.value)) return 'idle'
    return searched.value ? query.state.value : 'waiting'
  })

  watch(
    text,
    () => {
      clearTimeout(timer)
      searched.value = ''
      timer = setTimeout(search, pause)
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => clearTimeout(timer))

  /** Searches without waiting for a pause; refetches if the keyword hasn't changed. */
  function search(): void {
    clearTimeout(timer)
    if (searched.value === text.value) void query.reload()
    else searched.value = text.value
  }

  const openedAt = Date.now()
  let reported = 0
  watch([searched, query.state], () => {
    const isOk = query.state.value === 'ready'
    if (!isOk && query.state.value !== 'failed') return
    const { errMsg, message } = (query.failure.value ?? {}) as { errMsg?: string; message?: string }
    if (!isOk) showError('获取系统资产失败')
    reported += 1
    analytics.track('system_asset_search', {
      ...searchFacts(),
      result_count: found.value.length,
      is_empty: isOk && !found.value.length,
      ...(isOk
        ? { status: 'ok', result_overflow: found.value.length >= searchLimit }
        : { status: 'error', error: (errMsg ?? message ?? '').slice(0, 60) }),
    })
  })

  const searchFacts = () => ({
    keyword: text.value.slice(0, 20),
    keyword_len: text.value.length,
    search_seq: reported,
    since_open_ms: Date.now() - openedAt,
  })

  /** No results while there is no keyword. */
  const results = {
    ...query,
    state,
    data: computed(() => (state.value === 'idle' ? [] : query.data.value)),
  }
  return { keyword, found, results, search, searchFacts }
}
