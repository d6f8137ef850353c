import type { RecurringRecord, Rerun } from '@/api/plans'
import { hkConnectValueToCny } from '@/services/assets/hkConnect'
import { calcFeeFromAmount, calcFeeFromInclusiveAmount } from '@/services/trades/feeMath'
import { toRoundedString } from '@/utils/format'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { isByQuantity, ownAmount, sentSize, sizeName } from './planRecords'

/** The form for executing a failed plan execution again. */
export interface RerunForm {
  date: string
  price: string
  /** The amount or quantity, depending on the plan. */
  size: string
  fee: string
}

/** The plan's fee for this size; empty if it depends on an unknown price. */
export function rerunFee(
  record: RecurringRecord,
  { size, price }: Pick<RerunForm, 'size' | 'price'>,
): string {
  const { fee_mode, fee_value, type } = record
  if (fee_mode !== 'percent')
    return toRoundedString(hkConnectValueToCny(fee_value ?? 0, record.is_hk_connect, record.exchange_rate), 2)
  const typedSize = readNumber(size)
  if (isByQuantity(record)) {
    const fee = calcFeeFromAmount((typedSize ?? 0) * numberOrZero(price), fee_value)
    return fee === null
      ? ''
      : toRoundedString(hkConnectValueToCny(fee, record.is_hk_connect, record.exchange_rate), 2)
  }
  const isFeeIncluded = type === 'buy' || type === 'deposit'
  return toRoundedString(
    (isFeeIncluded ? calcFeeFromInclusiveAmount : calcFeeFromAmount)(typedSize, fee_value),
    2,
  )
}

export function rerunProblem(
  record: RecurringRecord,
  { price, size, fee }: RerunForm,
): { field: 'price' | 'size' | 'fee'; text: string } | undefined {
  const amount = numberOrZero(size)
  const charged = fee ? readNumber(fee) : 0
  if (price && numberOrZero(price) <= 0) return { field: 'price', text: '请输入有效价格' }
  if (amount <= 0) return { field: 'size', text: `请输入有效的${sizeName(record)}` }
  if (charged === undefined || charged < 0) return { field: 'fee', text: '请输入有效的手续费' }
  if (!isByQuantity(record) && charged >= amount) return { field: 'fee', text: '手续费不能大于等于金额' }
  return undefined
}

/** The request to send; undefined if the exchange rate is needed but unknown. */
export function rerunBody(record: RecurringRecord, { date, price, size, fee }: RerunForm): Rerun | undefined {
  const sent = sentSize(record, size)
  const charged = fee ? ownAmount(record, numberOrZero(fee)) : 0
  if (!sent || charged === undefined) return undefined
  // With a percentage fee, the fee depends on a price that may be published later.
  const isFeeUnknown = !fee && isByQuantity(record) && record.fee_mode === 'percent'
  return { date, ...sent, fee: isFeeUnknown ? null : charged, price: readNumber(price) ?? null }
}

/** Converts the backend's reason to a message for the form. */
export function rerunRefusal(reason: string): string {
  const reasons: [part: string, text: string][] = [
    ['已有同一计划', '该日期已有定投记录，请换一天'],
    ['已有同方向交易', '该日期已有交易，请先核对'],
    ['手续费', '手续费不能大于等于金额'],
    ['价格', '请输入有效价格'],
  ]
  return reasons.find(([part]) => reason.includes(part))?.[1] ?? reason
}
