import { computed } from 'vue'
import { useAnswer, type AnswerOptions } from '@/composables/useAnswer'
import { useDesensitize } from '@/composables/useDesensitize'
import { getPortfolios, type Portfolio } from '@/records/portfolios'

/** The user's portfolios with what narrows a list down to one of them: an empty choice is all. */
export function usePortfolioChoices({ freshFor }: Pick<AnswerOptions<object, Portfolio[]>, 'freshFor'> = {}) {
  const { maskName } = useDesensitize()
  const portfolios = useAnswer(getPortfolios, () => ({}), { freshFor })
  const options = computed(() => [
    { value: '', label: '全部组合' },
    ...(portfolios.data.value ?? []).map(({ id, name }) => ({ value: id, label: maskName(name) })),
  ])
  return { portfolios, options }
}
