import type { NewValuation, ValuationAsset, ValuationDetails } from '@/api/valuations'
import { formatAmount } from '@/utils/format'
import { readNumber } from '@/utils/numberInput'

/** The texts and forms for assets without a market price. */

type Change = Pick<ValuationAsset, 'change' | 'change_pct'>

const signed = (value: number, text: string) => `${value > 0 ? '+' : value < 0 ? '-' : ''}${text}`
const rateText = (rate: number) => signed(rate, `${Math.abs(rate)}%`)
const amountText = (change: number) => signed(change, formatAmount(Math.abs(change)))

const toneOf = (change: number): 'up' | 'down' | undefined =>
  change > 0 ? 'up' : change < 0 ? 'down' : undefined

/** The change for a card or a history row. `hide` masks an amount. */
export function changeText({ change, change_pct }: Change, hide: (text: string) => string) {
  if (change == null) return { text: '首次', tone: undefined }
  const text = change_pct == null ? hide(amountText(change)) : rateText(change_pct)
  return { text, tone: toneOf(change) }
}

/** E.g. "较上次 +5% (+100.00)", below the current value. */
export function latestChange({ change, change_pct }: Change, hide: (text: string) => string) {
  if (change == null) return { text: '首次估值', tone: undefined }
  const amount = hide(amountText(change))
  const text = change_pct == null ? amount : `${rateText(change_pct)} (${amount})`
  return { text: `较上次 ${text}`, tone: toneOf(change) }
}

export interface ValuationForm {
  name: string
  currency: string
  value: string
  date: string
  remark: string
  counts: boolean
}

export const emptyValuation = (): ValuationForm => ({
  name: '',
  currency: 'CNY',
  value: '',
  date: '',
  remark: '',
  counts: false,
})

/** 0 is valid; an empty text or a negative number isn't. */
export const isValue = (text: string): boolean => (readNumber(text) ?? -1) >= 0

export function valuationProblem(form: ValuationForm, isNew: boolean) {
  if (!form.name.trim()) return { field: 'name' as const, text: '请填写名称' }
  if (isNew && !isValue(form.value)) return { field: 'value' as const, text: '请填写有效估值' }
  return undefined
}

export const toDetails = ({ name, counts, remark }: ValuationForm): ValuationDetails => ({
  name: name.trim(),
  counts_in_total: counts,
  remark: remark.trim() || null,
})

export const toNewValuation = (form: ValuationForm): NewValuation => ({
  ...toDetails(form),
  currency: form.currency,
  value: readNumber(form.value)!,
  ...(form.date && { valued_on: form.date }),
})

export function valueBucket(value: number): string {
  if (value <= 0) return 'zero'
  return value < 100_000 ? 'lt_10w' : value < 1_000_000 ? '10w_100w' : 'gt_100w'
}
