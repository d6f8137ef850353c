import type { Asset } from '@/api/assets'
import type { RecurringPlan } from '@/api/plans'
import { frequencyLabels, scheduledDay } from '@/api/planSchedule'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { planTypeLabels } from '@/services/plans/plans'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount } from '@/utils/format'
import type { DrawerRow } from './assetDrawer'
import { hkConnectValueToCny } from './hkConnect'
import { getAssetUnit } from './holdingUnits'

/** The texts for a holding's recurring plans in its detail drawer. */

const statusLabels: Record<string, string> = {
  active: '进行中',
  paused: '已暂停',
  pending_execution: '待执行',
  terminated: '已终止',
}
const frequencies: Record<string, string> = { ...frequencyLabels, daily: '每天' }

function amountRow(plan: RecurringPlan, item: Asset): DrawerRow {
  const isUnrated = item.is_hk_connect && !item.exchange_rate
  const amount = hkConnectValueToCny(plan.amount, item.is_hk_connect, item.exchange_rate)
  const symbol = getCurrencySymbol(isUnrated ? item.original_currency : getAssetDisplayCurrency(item))
  return { key: 'amount', label: '金额', figures: [{ text: symbol + formatAmount(amount), masked: true }] }
}

export function describePlan(plan: RecurringPlan, item: Asset) {
  const isTrade = plan.type === 'buy' || plan.type === 'sell'
  const byQuantity = isTrade && plan.invest_mode === 'fixed_quantity'
  const unit = getAssetUnit(item.type, item.unit)
  const row = (key: string, label: string, text: string): DrawerRow => ({ key, label, figures: [{ text }] })
  return {
    id: plan.id,
    type: planTypeLabels[plan.type] ?? plan.type,
    status: { text: statusLabels[plan.status] ?? plan.status, className: plan.status },
    rows: [
      ...(isTrade ? [row('mode', '模式', `固定${byQuantity ? unit.name : '金额'}`)] : []),
      byQuantity ? row('quantity', `目标${unit.name}`, `${plan.quantity}${unit.per}`) : amountRow(plan, item),
      row(
        'frequency',
        '频率',
        `${frequencies[plan.frequency] ?? plan.frequency} ${scheduledDay(plan)}`.trim(),
      ),
      ...(plan.next_execute_date ? [row('next', '下次执行', plan.next_execute_date)] : []),
    ],
  }
}
