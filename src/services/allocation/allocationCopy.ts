import type { AllocationAnalysis, IndustryStandard } from '@/records/allocation'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

const key = 'config_tab_cache'

interface Copy {
  summary: AllocationAnalysis
  industryStandard: IndustryStandard
}

/** The last analysis as the device remembers it, in the classification that it was asked for by. */
function readCopy(): Copy | undefined {
  const { userInfo, mainCurrency } = useUserStore()
  const copy = readSwrCache<Copy>(key, userInfo)?.data
  return copy?.summary && (copy.summary.display_currency ?? 'CNY') === mainCurrency ? copy : undefined
}

export const rememberedStandard = (): IndustryStandard =>
  readCopy()?.industryStandard === 'gics' ? 'gics' : 'sw'

export const allocationCopy = {
  read({ industry_standard }: { industry_standard: IndustryStandard }) {
    const copy = readCopy()
    return copy && rememberedStandard() === industry_standard
      ? { data: copy.summary, timestamp: 0 }
      : undefined
  },
  keep({ industry_standard }: { industry_standard: IndustryStandard }, summary: AllocationAnalysis) {
    const copy: Copy = { summary, industryStandard: industry_standard }
    writeSwrCache(key, useUserStore().userInfo, copy)
  },
}
