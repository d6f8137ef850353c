import { computed } from 'vue'
import { lastAnswer } from '@/composables/lastAnswer'
import { useAnswer } from '@/composables/useAnswer'
import { getDividendBrief } from '@/records/dividends'
import { getConfigurationSummary } from '@/records/home'
import { getLiabilitySummary } from '@/records/liabilities'
import { getPriceAnchorMonitor } from '@/records/market'
import { homeModuleKeys, type HomeModule } from '@/services/home/homeLayout'

/** Some cards stand on the home tab only for users who have something to show in them; the device remembers which. */
export function useFilledModules() {
  const debts = useAnswer('liability summary', () => ({}), getLiabilitySummary, {
    copy: lastAnswer('liability summary'),
  })
  const anchors = useAnswer(
    'price anchor monitor',
    () => ({ direction: 'all' as const, status: 'all' as const, limit: 5 }),
    getPriceAnchorMonitor,
    { copy: lastAnswer('price anchors') },
  )
  const dividends = useAnswer('dividend brief', () => ({}), getDividendBrief, {
    copy: lastAnswer('dividend brief'),
  })
  const configuration = useAnswer('configuration summary', () => ({}), getConfigurationSummary, {
    copy: lastAnswer('configuration summary'),
  })

  const isFilled = ({ key, conditionalDisplay }: HomeModule): boolean => {
    if (key === homeModuleKeys.LIABILITY) return debts.data.value?.used_liability === true
    if (key === homeModuleKeys.PRICE_ANCHOR) return Boolean(anchors.data.value?.length)
    if (key === homeModuleKeys.DIVIDEND_BRIEF) return dividends.data.value?.has_data === true
    if (key === homeModuleKeys.CONFIGURATION) return configuration.data.value?.has_penetrated === true
    return !conditionalDisplay
  }

  return {
    isFilled,
    /** Before that, cards would come between those that are being arranged. */
    isKnown: computed(() =>
      [debts, anchors, dividends, configuration].every(({ state }) => state.value !== 'waiting'),
    ),
  }
}
