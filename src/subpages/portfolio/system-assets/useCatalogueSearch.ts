import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import type { SystemAsset } from '@/records/catalogue'
import { isSearchable, searchLimit, searchSystemAssets } from '@/services/catalogue/catalogue'
import { analytics } from '@/utils/analytics'
import { showError } from '@/utils/toast'

const typingPause = 500

/** Finds catalogue entries while the user types; only the newest keyword's answer counts. */
export function useCatalogueSearch() {
  const keyword = ref('')
  const found = shallowRef<SystemAsset[]>([])
  const state = ref<'idle' | 'loading' | 'done' | 'failed'>('idle')
  const openedAt = Date.now()
  let reported = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const newest = useLatest()

  watch(
    keyword,
    () => {
      clearTimeout(timer)
      newest.forget()
      found.value = []
      state.value = isSearchable(keyword.value) ? 'loading' : 'idle'
      timer = setTimeout(search, typingPause)
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => clearTimeout(timer))

  async function search() {
    clearTimeout(timer)
    const text = keyword.value.trim()
    if (!isSearchable(text)) return
    state.value = 'loading'
    try {
      const answer = await newest.ask(() => searchSystemAssets(text))
      if (answer === stale) return
      found.value = Array.isArray(answer) ? answer : []
      state.value = 'done'
      report(text, { status: 'ok', result_overflow: found.value.length >= searchLimit })
    } catch (error) {
      found.value = []
      state.value = 'failed'
      // The request layer has told of a failed answer; a missing one may have been too soon after another.
      if ((error as { statusCode?: number }).statusCode === undefined) showError('获取系统资产失败')
      report(text, {
        status: 'error',
        error: String((error as { errMsg?: string }).errMsg ?? error).slice(0, 60),
      })
    }
  }

  function report(text: string, outcome: Record<string, unknown>) {
    reported += 1
    analytics.track('system_asset_search', {
      ...searchFacts(text),
      result_count: found.value.length,
      is_empty: state.value === 'done' && found.value.length === 0,
      ...outcome,
    })
  }

  const searchFacts = (text = keyword.value.trim()) => ({
    keyword: text.slice(0, 20),
    keyword_len: text.length,
    search_seq: reported,
    since_open_ms: Date.now() - openedAt,
  })

  return { keyword, found, state, search, searchFacts }
}
