import { computed } from 'vue'
import {
  getPortfolioDisplay,
  updatePortfolioDisplay,
  type AssetCardView,
  type AssetSort,
  type PortfolioDisplaySettings,
} from '@/api/portfolios'
import { useOptimisticChoices } from '@/composables/useOptimisticChoices'
import { useQuery } from '@/composables/useQuery'
import { readAssetSort } from '@/services/assets/holdingLists'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'

type Display = Partial<PortfolioDisplaySettings>

/** The sort order and card density of a portfolio's holdings, stored with the portfolio. */
export function usePortfolioDisplay(portfolioId: () => string) {
  const getParams = () => (portfolioId() ? { id: portfolioId() } : undefined)
  const stored = useQuery(getPortfolioDisplay, getParams, {
    persister: devicePersister('portfolio display', { maxCopies: 5 }),
  })
  const { waiting, choose } = useOptimisticChoices()
  const nameOf = (key: keyof Display) => `portfolio ${portfolioId()} ${key}`

  function valueOf(key: keyof Display): unknown {
    const choice = waiting(nameOf(key))
    return choice ? choice.value : stored.data.value?.[key]
  }
  const sort = computed(() => readAssetSort(valueOf('asset_sort')))
  const density = computed<AssetCardView>(() =>
    valueOf('asset_card_view') === 'compact' ? 'compact' : 'standard',
  )

  function save<Key extends keyof Display>(
    key: Key,
    value: Display[Key],
    errorText?: string,
    onSaved?: () => void,
  ) {
    const id = portfolioId()
    const change = { [key]: value }
    return choose({
      name: nameOf(key),
      value,
      errorText,
      send: (context) => call(updatePortfolioDisplay, { id, body: change }, context),
      onSuccess() {
        if (id === portfolioId()) stored.change((current) => ({ ...current, ...change }))
        onSaved?.()
      },
    })
  }

  return {
    stored,
    sort,
    density,
    showsHoldingDays: computed(() => valueOf('enable_holding_days') === true),
    /** Resolves to whether the setting was stored. */
    showHoldingDays: (on: boolean) => save('enable_holding_days', on, '设置失败'),
    chooseSort(chosen: AssetSort) {
      const id = portfolioId()
      const from = sort.value
      if (chosen === from) return
      void save('asset_sort', chosen, undefined, () =>
        analytics.track('asset_sort_change', { portfolio_id: id, sort: chosen, from }),
      )
    },
    chooseDensity(chosen: AssetCardView) {
      const id = portfolioId()
      const from = density.value
      if (chosen === from) return
      void save('asset_card_view', chosen, '切换失败', () =>
        analytics.track('asset_card_view_switch', { portfolio_id: id, view: chosen, from }),
      )
    },
  }
}
