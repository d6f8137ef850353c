import { computed } from 'vue'
import {
  useAnchorMonitor,
  useConfigurationSummary,
  useDebtSummary,
  useDividendBrief,
} from '@/components/home/cardQueries'
import { homeModuleKeys, type HomeModule } from '@/services/home/homeLayout'

/** Some cards stand on the home tab only for users who have something to show in them; the device remembers which. */
export function useFilledModules() {
  const debts = useDebtSummary()
  const anchors = useAnchorMonitor()
  const dividends = useDividendBrief()
  const configuration = useConfigurationSummary()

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
