import { round } from '@/api/numbers'
import type { BackfillItem } from '@/api/simpleTransactions'
import type { Transaction } from '@/api/trades'
import { formatDate } from '@/utils/format'
import { readNumber } from '@/utils/numberInput'

/** The form for a past entry with only date, type and amount. */
export interface SimpleForm {
  direction: string
  date: string
  amount: string
  price: string
  quantity: string
  fee: string
  remark: string
}

export function simpleFormOf({ type, date, remark, ...entry }: Transaction): SimpleForm {
  const amount = entry.original_amount ?? entry.amount
  const fee = Number(entry.original_fee ?? entry.fee) || 0
  return {
    direction: type || 'buy',
    date: date ? formatDate(date) : '',
    amount: amount === null || amount === undefined ? '' : Number(amount).toFixed(2),
    price: '',
    quantity: '',
    fee: fee ? fee.toFixed(2) : '',
    remark: remark ?? '',
  }
}

const positive = (text: string) => {
  const number = readNumber(text)
  return number !== undefined && number > 0 ? number : undefined
}

/**
 * The amount calculated from price and quantity, if both are typed. The fee is added for a purchase, and subtracted
 * for a dividend.
 */
export function simpleAmount({ direction, price, quantity, fee }: SimpleForm): number | undefined {
  const each = positive(price)
  const units = positive(quantity)
  if (!each || !units) return undefined
  const base = round(each * units, 2)
  const sign = { buy: 1, dividend: -1 }[direction] ?? 0
  return round(base + sign * (positive(fee) ?? 0), 2)
}

/** The first error in the form; empty if there is none. */
export function simpleProblem(form: SimpleForm): string {
  const unread = [form.amount, form.price, form.quantity, form.fee].some(
    (text) => text.trim() && !((readNumber(text) ?? -1) >= 0),
  )
  if (!form.date) return '请选择日期'
  if (unread) return '请只填写数字'
  return (simpleAmount(form) ?? positive(form.amount)) ? '' : '金额需大于 0'
}

/** With price and quantity, the backend stores a complete transaction instead of a simple entry. */
export function toBackfillItem(form: SimpleForm): BackfillItem {
  const amount = simpleAmount(form)
  const remark = form.remark.trim()
  return {
    direction: form.direction as BackfillItem['direction'],
    tx_date: form.date,
    amount: amount ?? positive(form.amount) ?? 0,
    fee: positive(form.fee) ?? 0,
    ...(remark && { remark }),
    ...(amount !== undefined && { price: positive(form.price), quantity: positive(form.quantity) }),
  }
}
