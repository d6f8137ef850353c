import { computed } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { useDesensitize } from '@/composables/useDesensitize'
import { getMoneyBack } from '@/records/cash'
import { moneyBackText } from '@/services/cash/moneyBack'

/** Tells, while one is asked whether something is to be deleted, what money comes back with it. */
export function useMoneyBack(question: () => { asset_id: string } | { portfolio_id: string } | undefined) {
  const answer = useAnswer(getMoneyBack, question)
  const { maskFormatted } = useDesensitize()
  return {
    isAsking: answer.isAsking,
    text: computed(() => {
      if (answer.data.value) return moneyBackText(answer.data.value, maskFormatted)
      return answer.state.value === 'failed' ? '暂时查不到有多少钱会退回。' : '正在核对它动用过的钱…'
    }),
  }
}
