import { computed, watch } from 'vue'
import { showToast } from '@/platform/dialogs'
import { isNotFound } from '@/utils/queryCache'
import { serverReason } from '@/utils/toast'
import type { QueryResult } from './useQuery'

/**
 * Keeps the previous data on screen until new parameters have loaded. If that fails, the user is told, and `restore`
 * resets the parameters.
 */
export function usePreviousData<Question, Answer>(
  query: QueryResult<Question, Answer>,
  restore: (former: Question) => void,
  failed = '加载失败',
) {
  type Known = { asked: Question; data: Answer } | undefined
  const known = computed<Known>((before) => {
    const data = query.data.value
    const asked = query.shown.value
    if (data !== undefined && asked !== undefined) return { asked, data }
    return isNotFound(query.failure.value) || query.state.value === 'idle' ? undefined : before
  })
  watch(
    () => query.state.value === 'failed' && known.value,
    (former) => {
      if (!former) return
      showToast({ title: serverReason(query.failure.value) || failed })
      restore(former.asked)
    },
  )
  return {
    ...query,
    data: computed(() => known.value?.data),
    isSwitching: computed(() => known.value !== undefined && query.data.value === undefined),
  }
}
