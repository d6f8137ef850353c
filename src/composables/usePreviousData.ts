import { computed, watch } from 'vue'
import { showToast } from '@/platform/dialogs'
import { isNotFound } from '@/utils/queryCache'
import { serverReason } from '@/utils/toast'
import type { QueryResult } from './useQuery'

/**
 * Keeps the previous data on screen until the data for new parameters has loaded. If that fails, shows a toast and
 * calls `restore` with the previous parameters.
 */
export function usePreviousData<Params, Data>(
  query: QueryResult<Params, Data>,
  restore: (former: Params) => void,
  failed = '加载失败',
) {
  type LoadedData = { params: Params; data: Data } | undefined
  const shown = computed<LoadedData>((before) => {
    const data = query.data.value
    const params = query.shown.value
    if (data !== undefined && params !== undefined) return { params, data }
    return isNotFound(query.failure.value) || query.state.value === 'idle' ? undefined : before
  })
  watch(
    () => query.state.value === 'failed' && shown.value,
    (former) => {
      if (!former) return
      showToast({ title: serverReason(query.failure.value) || failed })
      restore(former.params)
    },
  )
  return {
    ...query,
    data: computed(() => shown.value?.data),
    isSwitching: computed(() => shown.value !== undefined && query.data.value === undefined),
  }
}
