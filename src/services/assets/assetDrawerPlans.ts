import type { Asset } from '@/records/assets'
import type { RecurringPlan } from '@/records/plans'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount } from '@/utils/format'
import type { DrawerRow } from './assetDrawer'
import { hkConnectValueToCny } from './hkConnect'

/** A holding's recurring plans, as its drawer tells them. */

const typeLabels: Record<string, string> = {
  buy: '定投买入',
  sell: '定期卖出',
  deposit: '定期转入',
  withdraw: '定期转出',
}
const statusLabels: Record<string, string> = {
  active: '进行中',
  paused: '已暂停',
  pending_execution: '待执行',
}
const frequencyLabels: Record<string, string> = {
  daily: '每天',
  weekly: '每周',
  biweekly: '每双周',
  monthly: '每月',
}

function dayText(plan: RecurringPlan): string {
  switch (plan.frequency) {
    case 'weekly':
    case 'biweekly': {
      const name = '一二三四五六日'[(plan.day_of_week ?? 0) - 1]
      return name ? `周${name}` : ''
    }
    case 'monthly':
      return `${plan.day_of_month || 1}号`
    case 'daily':
      return plan.execution_day_type === 'calendar_day' ? '（自然日）' : '（交易日）'
    default:
      return ''
  }
}

function amountRow(plan: RecurringPlan, item: Asset): DrawerRow {
  const isUnrated = item.is_hk_connect && !item.exchange_rate
  const amount = hkConnectValueToCny(plan.amount, item.is_hk_connect, item.exchange_rate)
  const symbol = getCurrencySymbol(isUnrated ? item.original_currency : getAssetDisplayCurrency(item))
  return { key: 'amount', label: '金额', figures: [{ text: symbol + formatAmount(amount), masked: true }] }
}

export function describePlan(plan: RecurringPlan, item: Asset) {
  const isTrade = plan.type === 'buy' || plan.type === 'sell'
  const byQuantity = isTrade && plan.invest_mode === 'fixed_quantity'
  const row = (key: string, label: string, text: string): DrawerRow => ({ key, label, figures: [{ text }] })
  return {
    id: plan.id,
    type: typeLabels[plan.type] ?? plan.type,
    status: { text: statusLabels[plan.status] ?? plan.status, className: plan.status },
    rows: [
      ...(isTrade ? [row('mode', '模式', byQuantity ? '固定份额' : '固定金额')] : []),
      byQuantity ? row('quantity', '目标份额', `${plan.quantity}份`) : amountRow(plan, item),
      row(
        'frequency',
        '频率',
        `${frequencyLabels[plan.frequency] ?? plan.frequency} ${dayText(plan)}`.trim(),
      ),
      ...(plan.next_execute_date ? [row('next', '下次执行', plan.next_execute_date)] : []),
    ],
  }
}
