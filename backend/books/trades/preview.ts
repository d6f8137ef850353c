import { isClose, round } from '../../../src/api/numbers'
import type { SameDayDuplicate, TransactionPreviewResult } from '../../../src/api/trades'
import type { Account } from '../../accounts/account'
import { readDate, readNumber, type Body } from '../../input/body'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { inOrder } from '../entryEffects'
import { requireHolding } from '../holding'
import { valueHolding, type Valuation } from '../valuation'
import { statedAmount } from './amounts'
import { paymentEntries } from './latePayments'
import { createCounterpart, movesMoney, refuseOversold, type Funding } from './recording'

export function previewEntry(account: Account, entry: Entry, funding: Funding): TransactionPreviewResult {
  const { book, today } = account
  const holding = requireHolding(account, entry.asset_id)
  const entries = book.entries(holding.id)
  const before = book.valuation(holding)
  const entriesAfter = [...entries, entry].sort(inOrder)
  const after = valueHolding(holding, entriesAfter, today)
  refuseOversold(book, holding, { before, after, entries: entriesAfter, date: entry.date })
  if (movesMoney(entry) && funding.linked_asset_id) {
    const counterpart = createCounterpart(account, holding, entry, funding.linked_asset_id, '')
    const linked = requireHolding(account, counterpart.asset_id)
    const payments = paymentEntries(book, entry, counterpart, funding.ordered_at)
    const others = book.entries(linked.id).filter(({ id }) => payments.every((payment) => payment.id !== id))
    const paid = [...others, ...payments].sort(inOrder)
    refuseOversold(book, linked, {
      before: book.valuation(linked),
      after: valueHolding(linked, paid, today),
      entries: paid,
      date: counterpart.date,
      isPayment: true,
    })
  }
  return {
    ...warning(holding, before, entry),
    date: entry.date,
    remark: entry.remark,
    need_calibration: [after.costStatus, after.cumulativeStatus].includes('need_calibration'),
    amount: round(entry.amount ?? 0, 2),
    original_amount: round(entry.original_amount ?? 0, 2),
    quantity: entry.quantity,
    fee: round(entry.fee ?? 0, 2),
    original_fee: round(entry.original_fee ?? 0, 2),
    before_qty: before.quantity,
    after_qty: after.quantity,
    delta_qty: round(after.quantity - before.quantity, 4),
    current_price: after.quote?.price ?? null,
    price_date: after.quote?.date ?? null,
    before_amount: before.value.cny,
    original_before_amount: before.value.own,
    after_amount: after.value.cny,
    original_after_amount: after.value.own,
    cost_status: after.costStatus ?? 'estimated',
    cumulative_pnl_status: after.cumulativeStatus ?? 'estimated',
    position_pnl: (holding.is_hk_connect ? after.position?.cny : after.position?.own) ?? null,
  }
}

function warning(
  holding: Holding,
  before: Valuation,
  { type, date }: Entry,
): Partial<TransactionPreviewResult> {
  const baseline = before.quantityBaselineDate
  if (baseline && date < baseline) {
    return {
      alert_type: 'anchor_lock',
      alert_title: '这笔交易早于校准日',
      alert_content: `当前份额以 ${baseline} 录入或校准的数据为准，已经包含在此之前的交易。这笔会留在交易记录里，不改变现在的份额。`,
    }
  }
  if (holding.system_asset_id && type === 'adjustment') {
    return {
      alert_type: 'adjustment',
      alert_title: '修正会触发待校准',
      alert_content:
        '修正（份额调整）无法可靠推导成本基数。提交后成本与持仓收益将显示为空，直到你重新校准最新状态。',
    }
  }
  if (baseline && date === baseline) {
    return {
      alert_type: 'same_day_anchor',
      alert_title: '当天已录入或校准过持仓',
      alert_content: '这笔会在当天的持仓之上继续计算。如果当天录入的份额已经包含这笔交易，请不要重复记录。',
    }
  }
  return { alert_type: '', alert_title: '', alert_content: '' }
}

/** An entry with the same date, type and amount, and the same quantity if both have one. */
export function findDuplicate(account: Account, query: Body): SameDayDuplicate | null {
  const { book } = account
  const holding = requireHolding(account, query.asset_id)
  const date = readDate(query.date)
  const amount = readNumber(query.amount, '金额')
  const quantity = readNumber(query.quantity, '份额')
  if (!amount && !quantity) return null
  const duplicate = book.entries(holding.id).find((entry) => {
    if (entry.date !== date || entry.type !== query.direction || entry.id === query.other_than) return false
    if (entry.linked_role === 'counterpart') return false
    if (query.sub_type && entry.sub_type !== query.sub_type) return false
    if (amount && !isClose(statedAmount(holding, entry), amount)) return false
    return !quantity || !entry.quantity || isClose(entry.quantity, quantity)
  })
  if (!duplicate) return null
  return {
    matched_date: duplicate.date,
    direction: duplicate.type,
    existing_amount: statedAmount(holding, duplicate),
    existing_quantity: duplicate.quantity || null,
  }
}
