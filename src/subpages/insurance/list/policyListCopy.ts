import type { InsuranceSummary, PolicyGroup, PolicyList, PolicyListView } from '@/records/insurance'
import { useUserStore } from '@/stores/user'
import { getTodayString } from '@/utils/format'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

/** The list as this device remembers it, so that the next visit of the day shows it at once. */
interface PolicyListCopy {
  v: 1
  /** The day that the figures are of: tomorrow every "in 3 days" is wrong. */
  refDate: string
  summary?: InsuranceSummary
  groups?: PolicyGroup[]
  expiredCount?: number
}

const copyKey = 'insurance_list_cache'
const keptFor = 12 * 60 * 60 * 1000

function readCopy(): { data: PolicyListCopy; timestamp: number } | undefined {
  const copy = readSwrCache<PolicyListCopy>(copyKey, useUserStore().userInfo)
  const age = Date.now() - (copy?.timestamp ?? 0)
  const isOfNow = copy?.data.v === 1 && copy.data.refDate === getTodayString() && age >= 0 && age <= keptFor
  return isOfNow ? copy : undefined
}

function keep(part: Partial<PolicyListCopy>): void {
  const copy: PolicyListCopy = { ...readCopy()?.data, v: 1, refDate: getTodayString(), ...part }
  writeSwrCache(copyKey, useUserStore().userInfo, copy)
}

/** Numbers by which a policy or an account can be got at stay with the service. */
const withoutNumbers = (group: PolicyGroup): PolicyGroup => ({
  ...group,
  policies: group.policies.map((policy) => ({ ...policy, policy_no: null, debit_card: null })),
})

export const summaryCopy = {
  read() {
    const copy = readCopy()
    return copy?.data.summary && { data: copy.data.summary, timestamp: copy.timestamp }
  },
  keep: (_: object, summary: InsuranceSummary) => keep({ summary }),
}

/** Only of all policies in force. */
export const policiesCopy = {
  read({ view }: { view: PolicyListView }) {
    const { data, timestamp = 0 } = readCopy() ?? {}
    if (view !== 'all' || !Array.isArray(data?.groups)) return undefined
    return { data: { groups: data.groups, expired_count: data.expiredCount ?? 0 }, timestamp }
  },
  keep({ view }: { view: PolicyListView }, { groups, expired_count }: PolicyList) {
    if (view === 'all') keep({ groups: groups.map(withoutNumbers), expiredCount: expired_count })
  },
}
