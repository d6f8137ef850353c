import { computed } from 'vue'
import {
  useAnchorMonitor,
  useConfigurationSummary,
  useDebtSummary,
  useDividendBrief,
} from '@/components/home/cardQueries'
import { homeModuleKeys, type HomeModule } from '@/services/home/homeLayout'

/** Which of the optional cards have content, as the home tab hides the others. */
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
    /** Wait for all, as late cards would be inserted while the user reorders the list. */
    isKnown: computed(() =>
      [debts, anchors, dividends, configuration].every(({ state }) => state.value !== 'waiting'),
    ),
  }
}
