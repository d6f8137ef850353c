import { computed, shallowRef, watch } from 'vue'
import { useAnswer, type AnswerOptions } from '@/composables/useAnswer'
import { showToast } from '@/platform/dialogs'
import type { IndustryStandard } from '@/records/allocation'
import type { AnswerOf, Endpoint } from '@/records/endpoint'
import { serverReason } from '@/utils/toast'

type Question = { industry_standard: IndustryStandard }

/**
 * Figures by one classification of industries, until the user chooses the other: its figures take their place once they
 * are there. When they don't come, the former classification holds again.
 */
export function useByIndustry<E extends Endpoint<string, never, Question>>(
  name: string,
  endpoint: E,
  { first = 'sw', ...options }: AnswerOptions<Question, AnswerOf<E>> & { first?: IndustryStandard } = {},
) {
  const standard = shallowRef<IndustryStandard>(first)
  const answer = useAnswer<Question, AnswerOf<E>>(
    name,
    () => ({ industry_standard: standard.value }),
    endpoint as never,
    options,
  )

  type Known = { by: IndustryStandard; data: AnswerOf<E> } | undefined
  const known = computed<Known>((before) => {
    const [data, asked] = [answer.data.value, answer.shown.value]
    if (data !== undefined && asked) return { by: asked.industry_standard, data }
    return answer.state.value === 'idle' ? undefined : before
  })
  const isSwitching = computed(() => known.value !== undefined && answer.data.value === undefined)

  watch(
    () => answer.state.value === 'failed' && known.value?.by,
    (former) => {
      if (!former) return
      showToast({ title: serverReason(answer.failure.value) || '加载失败' })
      standard.value = former
    },
  )

  return {
    ...answer,
    data: computed(() => known.value?.data),
    standard: computed(() => standard.value),
    isSwitching,
    choose(next: IndustryStandard) {
      if (!isSwitching.value) standard.value = next
    },
  }
}
