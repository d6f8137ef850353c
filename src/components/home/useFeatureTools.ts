import { computed } from 'vue'
import { getDailyQuoteEntry } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { getVisibleHomeTools, hasNewTools, markNewTools, toHomeToolsConfig } from '@/services/home/homeTools'
import { useUserStore } from '@/stores/user'
import { devicePersister } from '@/utils/devicePersister'
import { useHomeChoices } from './useHomeChoices'

/** The tools that are available to the user, in the order that the user has arranged. */
export function useFeatureTools({ settings } = useHomeChoices()) {
  const user = useUserStore()
  const quotes = useQuery(getDailyQuoteEntry, () => ({}), {
    staleTime: 30_000,
    persister: devicePersister('daily quote entry'),
  })

  const configOf = () => toHomeToolsConfig(settings.value.homeTools)
  // Recalculated whenever the page is shown, as `settings` is read again then: an opened tool loses its "new" mark.
  const tools = computed(() => {
    const hidden = quotes.data.value?.visible === false ? ['daily_quote'] : []
    const offered = getVisibleHomeTools(configOf(), user.userInfo, hidden)
    return markNewTools(offered, user.userInfo).map((tool) => ({
      ...tool,
      isNew: user.isLoggedIn && tool.isNew,
    }))
  })

  return { config: computed(configOf), tools, hasNew: computed(() => hasNewTools(tools.value)) }
}
