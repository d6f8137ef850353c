import { computed, shallowRef } from 'vue'
import { useAnswer, type AnswerOptions } from '@/composables/useAnswer'
import { useFormerAnswer } from '@/composables/useFormerAnswer'
import type { IndustryStandard } from '@/records/allocation'
import type { AnswerOf, Endpoint } from '@/records/endpoint'

type Question = { industry_standard: IndustryStandard }

/** Figures by one classification of industries, until the user chooses the other. */
export function useByIndustry<E extends Endpoint<string, never, Question>>(
  endpoint: E,
  { first = 'sw', ...options }: AnswerOptions<Question, AnswerOf<E>> & { first?: IndustryStandard } = {},
) {
  const standard = shallowRef<IndustryStandard>(first)
  const question = () => ({ industry_standard: standard.value })
  const answer = useFormerAnswer(
    useAnswer<Question, AnswerOf<E>>(endpoint as never, question, { ...options, name: endpoint.path }),
    ({ industry_standard }) => (standard.value = industry_standard),
  )
  return {
    ...answer,
    standard: computed(() => standard.value),
    choose(next: IndustryStandard) {
      if (!answer.isSwitching.value) standard.value = next
    },
  }
}
