import { computed } from 'vue'
import { useAllHoldings } from '@/components/assets/useAllHoldings'
import { useDesensitize } from '@/composables/useDesensitize'
import { getAssetAliasOrName } from '@/services/assets/holdingNames'
import type { MoneySource } from '@/services/trades/moneySource'

/** What stands for a holding without a name: it may still be there. */
const nameless = { waiting: '加载中...', failed: '加载失败', ready: '关联资产已删除', idle: '' }

/** The holding that a money source names; a cash account or none has no such. */
export function useSourceHolding(source: () => MoneySource | undefined) {
  const id = computed(() => {
    const named = source()
    return named?.kind === 'asset' ? named.id : undefined
  })
  const holdings = useAllHoldings(() => Boolean(id.value))
  const holding = computed(() => holdings.data.value?.find((each) => each.id === id.value))
  const { maskName } = useDesensitize()
  return {
    holding,
    name: computed(() =>
      holding.value ? maskName(getAssetAliasOrName(holding.value)) : nameless[holdings.state.value],
    ),
  }
}
