import type {
  AdjustPayload,
  Liability,
  LiabilityPayload,
  LiabilityType,
  NewLiability,
  RepaymentPayload,
} from '@/api/liabilities'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** The reason why the form can't be saved, and the field. */
export interface Problem<Field extends string = string> {
  field: Field
  text: string
}

export interface RepaymentForm {
  amount: string
  interest: string
  date: string
  remark: string
  assetId: string
}

export function repaymentProblem(
  { amount, interest, date }: RepaymentForm,
  owed: number,
): Problem<keyof RepaymentForm> | undefined {
  const paid = readNumber(amount)
  const ofInterest = interest.trim() ? readNumber(interest) : 0
  if (!paid || paid <= 0) return { field: 'amount', text: '请输入有效还款金额' }
  if (ofInterest === undefined || ofInterest < 0) return { field: 'interest', text: '请输入有效的利息' }
  if (ofInterest > paid) return { field: 'interest', text: '利息不能大于还款金额' }
  if (paid - ofInterest > owed + 0.005) return { field: 'amount', text: '归还的本金超过剩余应还' }
  if (!date) return { field: 'date', text: '请选择还款日期' }
  return undefined
}

export function toRepayment({ amount, interest, date, remark, assetId }: RepaymentForm): RepaymentPayload {
  const ofInterest = numberOrZero(interest)
  return {
    amount: numberOrZero(amount),
    txn_date: date,
    ...(ofInterest > 0 && { interest_amount: ofInterest }),
    ...(remark.trim() && { remark: remark.trim() }),
    ...(assetId && { linked_asset_id: assetId }),
  }
}

export interface CorrectionForm {
  principal: string
  owed: string
  remark: string
}

export function correctionProblem({
  principal,
  owed,
}: CorrectionForm): Problem<keyof CorrectionForm> | undefined {
  const borrowed = readNumber(principal) ?? -1
  const outstanding = readNumber(owed) ?? -1
  if (borrowed < 0) return { field: 'principal', text: '请输入有效的贷款本金金额' }
  if (outstanding < 0) return { field: 'owed', text: '请输入有效的剩余应还金额' }
  if (outstanding > borrowed) return { field: 'owed', text: '剩余应还不能大于贷款本金' }
  return undefined
}

export function toCorrection({ principal, owed, remark }: CorrectionForm, before: Liability): AdjustPayload {
  const borrowed = numberOrZero(principal)
  return {
    new_outstanding: numberOrZero(owed),
    ...(borrowed !== Number(before.principal) && { new_principal: borrowed }),
    ...(remark && { remark }),
  }
}

export interface LiabilityForm {
  name: string
  type: LiabilityType
  currency: string
  principal: string
  owed: string
  /** In percent. */
  rate: string
  start: string
  end: string
  repaymentDay: number | null
  advanceDays: number
  remark: string
}

export const emptyLiability = (today: string): LiabilityForm => ({
  name: '',
  type: 'mortgage',
  currency: 'CNY',
  principal: '',
  owed: '',
  rate: '',
  start: today,
  end: '',
  repaymentDay: null,
  advanceDays: 1,
  remark: '',
})

const figureText = (value: unknown) => (Number(value) > 0 ? Number(value).toFixed(2) : '')
const percentText = (fraction: unknown) => String(Number((Number(fraction) * 100).toFixed(6)) || '')

export const formOf = (liability: Liability): LiabilityForm => ({
  name: liability.name,
  type: liability.liability_type,
  currency: liability.original_currency || 'CNY',
  principal: figureText(liability.principal),
  owed: figureText(liability.outstanding_amount),
  rate: percentText(liability.annual_rate),
  start: liability.start_date,
  end: liability.end_date ?? '',
  repaymentDay: liability.repayment_day ?? null,
  advanceDays: liability.advance_days ?? 1,
  remark: liability.description ?? '',
})

export function liabilityProblem(
  form: LiabilityForm,
  isNew: boolean,
): Problem<keyof LiabilityForm> | undefined {
  if (!form.name.trim()) return { field: 'name', text: '请输入名称' }
  const rate = form.rate.trim() ? readNumber(form.rate) : 0
  if (rate === undefined || rate < 0 || rate > 100) return { field: 'rate', text: '请输入有效的年利率' }
  if (form.end && form.end < form.start) return { field: 'end', text: '到期日期不能早于起始日期' }
  if (!isNew) return undefined
  const principal = numberOrZero(form.principal)
  if (principal <= 0) return { field: 'principal', text: '请输入有效的贷款本金' }
  if (!form.owed.trim()) return undefined
  const owed = readNumber(form.owed)
  if (owed === undefined || owed < 0) return { field: 'owed', text: '剩余应还本金不能为负' }
  return owed > principal ? { field: 'owed', text: '剩余应还本金不能大于贷款本金' } : undefined
}

/** Also sends cleared fields, as missing ones stay unchanged. */
export function toChanges(form: LiabilityForm): LiabilityPayload {
  const rate = readNumber(form.rate)
  return {
    name: form.name.trim(),
    liability_type: form.type,
    repayment_day: form.repaymentDay,
    advance_days: form.repaymentDay === null ? 1 : form.advanceDays,
    annual_rate: rate ? String(Number((rate / 100).toFixed(8))) : null,
    end_date: form.end || null,
    description: form.remark.trim(),
  }
}

export function toNewLiability(form: LiabilityForm): NewLiability {
  const { annual_rate, end_date, description, ...rest } = toChanges(form)
  const owed = readNumber(form.owed)
  return {
    ...rest,
    principal: String(readNumber(form.principal) ?? ''),
    start_date: form.start,
    original_currency: form.currency,
    exchange_rate: 1,
    ...(owed !== undefined && owed !== readNumber(form.principal) && { outstanding_amount: String(owed) }),
    ...(annual_rate && { annual_rate }),
    ...(end_date && { end_date }),
    ...(description && { description }),
  }
}
