import { computed } from 'vue'
import { getMoneyBack } from '@/api/cash'
import { useDesensitize } from '@/composables/useDesensitize'
import { useQuery } from '@/composables/useQuery'
import { moneyBackText } from '@/services/cash/moneyBack'

/** Tells, while one is asked whether something is to be deleted, what money comes back with it. */
export function useRefundPreview(
  question: () => { asset_id: string } | { portfolio_id: string } | undefined,
) {
  const answer = useQuery(getMoneyBack, question)
  const { maskFormatted } = useDesensitize()
  return {
    isFetching: answer.isFetching,
    text: computed(() => {
      if (answer.data.value) return moneyBackText(answer.data.value, maskFormatted)
      return answer.state.value === 'failed' ? '暂时查不到有多少钱会退回。' : '正在核对它动用过的钱…'
    }),
  }
}
