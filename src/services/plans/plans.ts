import type { Asset } from '@/api/assets'
import type { RecurringPlan, RecurringPlanType } from '@/api/plans'
import { weekdays } from '@/api/planSchedule'
import { hkConnectValueToCny } from '@/services/assets/hkConnect'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import { formatAmount, formatMoney } from '@/utils/format'

/** The texts for recurring plans. */

export const planTypeLabels: Record<string, string> = {
  buy: '定投买入',
  sell: '定期卖出',
  deposit: '定期转入',
  withdraw: '定期转出',
}

const statusLabels: Record<string, string> = {
  active: '运行中',
  paused: '已暂停',
  completed: '已完成',
  terminated: '已终止',
  pending_execution: '等待净值',
}
export const planStatusLabel = ({ status }: Pick<RecurringPlan, 'status'>) => statusLabels[status] ?? status

/** The days that users can choose. They exist in every week and month. */
export const tradingWeekdays = weekdays.slice(0, 5).map((label, index) => ({ value: index + 1, label }))
export const monthDays = Array.from({ length: 28 }, (_, index) => ({
  value: index + 1,
  label: `${index + 1}号`,
}))

/** The data for converting an amount in the holding's currency. */
export interface OwnMoney {
  is_hk_connect?: boolean | null
  exchange_rate?: number | null
  original_currency?: string | null
}

/** Formats an amount in the holding's currency; for Hong Kong Connect in CNY, if the exchange rate is known. */
export function formatOwnMoney(amount: number | string | null | undefined, money: OwnMoney): string {
  const isConverted = money.is_hk_connect && Number(money.exchange_rate) > 0
  const value = hkConnectValueToCny(amount, isConverted, money.exchange_rate)
  return formatMoney(value, isConverted ? 'CNY' : money.original_currency || 'CNY')
}

/** The amount or quantity of each execution. */
export function planSize(plan: RecurringPlan): string {
  if (plan.invest_mode === 'fixed_quantity' && plan.quantity)
    return `${formatAmount(plan.quantity, 4)} ${getAssetUnit(plan.asset_type).per}`
  return formatOwnMoney(plan.amount, plan)
}

export const maxPlans = 3

export interface PlanSection {
  type: RecurringPlanType
  title: string
  plans: RecurringPlan[]
  /** The text if there are no plans. */
  empty: string
  canAdd: boolean
}

/** The plans of a holding by type: transfers for custom assets, purchases and sales for others. */
export function planSections(plans: RecurringPlan[], asset: Pick<Asset, 'is_custom'>): PlanSection[] {
  const section = (type: RecurringPlanType, empty: string, offersMore = true): PlanSection => {
    const ofType = plans.filter((plan) => plan.type === type)
    return {
      type,
      title: planTypeLabels[type]!,
      plans: ofType,
      empty,
      canAdd: offersMore && ofType.length < maxPlans,
    }
  }
  if (asset.is_custom) return [section('deposit', '暂无转入计划'), section('withdraw', '暂无转出计划')]
  const selling = section('sell', '', false)
  return [section('buy', '暂无买入计划'), ...(selling.plans.length ? [selling] : [])]
}

export type PlanAction = 'pause' | 'resume' | 'terminate' | 'delete'

/** Whether the plan buys or sells; otherwise, it transfers money to or from a custom asset. */
export const isTrade = ({ type }: { type: string }) => type === 'buy' || type === 'sell'

export function planActions({ status, type }: Pick<RecurringPlan, 'status' | 'type'>): PlanAction[] {
  switch (status) {
    case 'active':
      return ['pause', 'terminate']
    case 'pending_execution':
      return isTrade({ type }) ? ['pause', 'terminate'] : []
    case 'paused':
      return ['resume', 'terminate']
    case 'terminated':
    case 'completed':
      return ['resume', 'delete']
    default:
      return []
  }
}

export const isRunning = ({ status }: Pick<RecurringPlan, 'status'>) =>
  status === 'active' || status === 'pending_execution'

export const planStatusChoices = [
  { value: 'all', label: '全部' },
  ...['active', 'paused', 'terminated', 'completed'].map((value) => ({ value, label: statusLabels[value]! })),
]

/** Groups plans by portfolio, in the order in which the portfolios occur. */
export function groupByPortfolio(plans: RecurringPlan[]) {
  const groups = new Map<string, { id: string; name: string; plans: RecurringPlan[] }>()
  for (const plan of plans) {
    const id = plan.portfolio_id || ''
    const group = groups.get(id) ?? { id, name: plan.portfolio_name ?? '', plans: [] }
    group.plans.push(plan)
    groups.set(id, group)
  }
  return [...groups.values()]
}
