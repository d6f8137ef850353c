import { computed } from 'vue'
import { getMoneyBack } from '@/api/cash'
import { useDesensitize } from '@/composables/useDesensitize'
import { useQuery } from '@/composables/useQuery'
import { moneyBackText } from '@/services/cash/moneyBack'

/** Says how much money a deletion returns to the cash accounts, for the dialog that confirms it. */
export function useRefundPreview(
  getParams: () => { asset_id: string } | { portfolio_id: string } | undefined,
) {
  const query = useQuery(getMoneyBack, getParams)
  const { maskFormatted } = useDesensitize()
  return {
    isFetching: query.isFetching,
    text: computed(() => {
      if (query.data.value) return moneyBackText(query.data.value, maskFormatted)
      return query.state.value === 'failed' ? '暂时查不到有多少钱会退回。' : '正在核对它动用过的钱…'
    }),
  }
}
