import { useAnswer } from '@/composables/useAnswer'
import { getDividendBrief } from '@/records/dividends'
import { getConfigurationSummary } from '@/records/home'
import { getLiabilitySummary } from '@/records/liabilities'
import { getPriceAnchorMonitor } from '@/records/market'
import { lastAnswer } from '@/utils/lastAnswer'

/**
 * What the cards tell that stand on the home tab only for users who have something to show in them. The tab and its
 * settings ask alike, so that one answer serves both, and the device remembers it.
 */

const always = () => true

export const useDebtSummary = (isWanted = always) =>
  useAnswer(getLiabilitySummary, () => (isWanted() ? {} : undefined), {
    copy: lastAnswer('liability summary'),
  })

export const useAnchorMonitor = (isWanted = always) =>
  useAnswer(
    getPriceAnchorMonitor,
    () => (isWanted() ? { direction: 'all' as const, status: 'all' as const, limit: 5 } : undefined),
    { copy: lastAnswer('price anchors') },
  )

export const useDividendBrief = (isWanted = always) =>
  useAnswer(getDividendBrief, () => (isWanted() ? {} : undefined), {
    copy: lastAnswer('dividend brief'),
  })

export const useConfigurationSummary = (isWanted = always) =>
  useAnswer(getConfigurationSummary, () => (isWanted() ? {} : undefined), {
    copy: lastAnswer('configuration summary'),
  })
