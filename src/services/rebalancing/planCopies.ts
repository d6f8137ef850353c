import type { RebalancePlan } from '@/records/rebalancing'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

/** The plans as the device remembers them: shown at once, and always asked for anew. */

const listKey = 'rebalance_plans_cache'
const planKey = 'rebalance_plan_detail_cache'
const mostPlans = 6

type Listed = Pick<RebalancePlan, 'id' | 'name'>
const read = <Copy>(key: string) => readSwrCache<Copy>(key, useUserStore().userInfo)?.data
const write = (key: string, copy: unknown) => writeSwrCache(key, useUserStore().userInfo, copy)

const readPlans = () => read<Record<string, RebalancePlan>>(planKey) ?? {}
const keepPlans = (plans: [string, RebalancePlan][]) => write(planKey, Object.fromEntries(plans))

export const planListCopy = {
  read() {
    const data = read<Listed[]>(listKey)
    return data?.length ? { data, timestamp: 0 } : undefined
  },
  /** With a plan its copy goes. */
  keep(_question: object, list: Listed[]) {
    write(listKey, list)
    const known = Object.entries(readPlans())
    const left = known.filter(([id]) => list.some((plan) => plan.id === id))
    if (left.length < known.length) keepPlans(left)
  },
}

export const planCopy = {
  read({ id }: { id: string }) {
    const data = readPlans()[id]
    const isCurrent = (data?.display_currency ?? 'CNY') === useUserStore().mainCurrency
    return data && isCurrent ? { data, timestamp: 0 } : undefined
  },
  keep({ id }: { id: string }, plan: RebalancePlan) {
    keepPlans(Object.entries({ ...readPlans(), [id]: plan }).slice(-mostPlans))
  },
}
