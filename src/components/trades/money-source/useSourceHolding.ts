import { computed } from 'vue'
import { useAllHoldings } from '@/components/assets/useAllHoldings'
import { useDesensitize } from '@/composables/useDesensitize'
import { getAssetAliasOrName } from '@/services/assets/holdingNames'
import type { MoneySource } from '@/services/trades/moneySource'

/** Shown instead of the name if the holding wasn't found, by the state of the query. */
const nameless = { waiting: '加载中...', failed: '加载失败', ready: '关联资产已删除', idle: '' }

/** The holding that a money source refers to; undefined for a cash account. */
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
