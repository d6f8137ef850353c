import { lastAnswer } from '@/utils/lastAnswer'
import { useAnswer } from '@/composables/useAnswer'
import { getDividendBrief } from '@/records/dividends'
import { getConfigurationSummary } from '@/records/home'
import { getLiabilitySummary } from '@/records/liabilities'
import { getPriceAnchorMonitor } from '@/records/market'

/**
 * What the cards tell that stand on the home tab only for users who have something to show in them. The tab and its
 * settings ask alike, so that one answer serves both, and the device remembers it.
 */

const always = () => true

export const useDebtSummary = (isWanted = always) =>
  useAnswer('liability summary', () => (isWanted() ? {} : undefined), getLiabilitySummary, {
    copy: lastAnswer('liability summary'),
  })

export const useAnchorMonitor = (isWanted = always) =>
  useAnswer(
    'price anchor monitor',
    () => (isWanted() ? { direction: 'all' as const, status: 'all' as const, limit: 5 } : undefined),
    getPriceAnchorMonitor,
    { copy: lastAnswer('price anchors') },
  )

export const useDividendBrief = (isWanted = always) =>
  useAnswer('dividend brief', () => (isWanted() ? {} : undefined), getDividendBrief, {
    copy: lastAnswer('dividend brief'),
  })

export const useConfigurationSummary = (isWanted = always) =>
  useAnswer('configuration summary', () => (isWanted() ? {} : undefined), getConfigurationSummary, {
    copy: lastAnswer('configuration summary'),
  })
