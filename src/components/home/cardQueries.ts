import { getDividendBrief } from '@/api/dividends'
import { getConfigurationSummary } from '@/api/home'
import { getLiabilitySummary } from '@/api/liabilities'
import { getPriceAnchorMonitor } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

/**
 * What the cards tell that stand on the home tab only for users who have something to show in them. The tab and its
 * settings ask alike, so that one answer serves both, and the device remembers it.
 */

const always = () => true

export const useDebtSummary = (isWanted = always) =>
  useQuery(getLiabilitySummary, () => (isWanted() ? {} : undefined), {
    persister: devicePersister('liability summary'),
  })

export const useAnchorMonitor = (isWanted = always) =>
  useQuery(
    getPriceAnchorMonitor,
    () => (isWanted() ? { direction: 'all' as const, status: 'all' as const, limit: 5 } : undefined),
    { persister: devicePersister('price anchors') },
  )

export const useDividendBrief = (isWanted = always) =>
  useQuery(getDividendBrief, () => (isWanted() ? {} : undefined), {
    persister: devicePersister('dividend brief'),
  })

export const useConfigurationSummary = (isWanted = always) =>
  useQuery(getConfigurationSummary, () => (isWanted() ? {} : undefined), {
    persister: devicePersister('configuration summary'),
  })
