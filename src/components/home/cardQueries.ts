import { getDividendBrief } from '@/api/dividends'
import { getConfigurationSummary } from '@/api/home'
import { getLiabilitySummary } from '@/api/liabilities'
import { getPriceAnchorMonitor } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

/**
 * The queries of cards that the home tab only shows if they have content. The home tab and its settings page share
 * them, so that they also share the cached response.
 */

const always = () => true

export const useDebtSummary = (isEnabled = always) =>
  useQuery(getLiabilitySummary, () => (isEnabled() ? {} : undefined), {
    persister: devicePersister('liability summary'),
  })

export const useAnchorMonitor = (isEnabled = always) =>
  useQuery(
    getPriceAnchorMonitor,
    () => (isEnabled() ? { direction: 'all' as const, status: 'all' as const, limit: 5 } : undefined),
    { persister: devicePersister('price anchors') },
  )

export const useDividendBrief = (isEnabled = always) =>
  useQuery(getDividendBrief, () => (isEnabled() ? {} : undefined), {
    persister: devicePersister('dividend brief'),
  })

export const useConfigurationSummary = (isEnabled = always) =>
  useQuery(getConfigurationSummary, () => (isEnabled() ? {} : undefined), {
    persister: devicePersister('configuration summary'),
  })
