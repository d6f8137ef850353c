import type { DividendMode } from '@/records/assets'
import type { SimpleAsset } from '@/records/catalogue'
import { daysBetween } from '@/records/days'
import type { DividendRecord, DividendRecordPayload } from '@/records/dividends'
import { round } from '@/records/numbers'
import { noSource, sourceIds, type MoneySource } from '@/services/trades/moneySource'
import { figureText } from '@/services/trades/trade'
import { numberIn, readNumber } from '@/utils/numberInput'

/** Recording one dividend of a holding by hand, and correcting it. */

export interface DividendForm {
  exDate: string
  perUnit: string
  quantity: string
  note: string
  currency: string
  /** To CNY, where the user knows better than the market. */
  rate?: string
  /** Of what was received, where it isn't the dividend's own; else empty. */
  receivedIn: string
  /** A transaction goes with the record. */
  syncs: boolean
  mode: DividendMode
  /** Of one unit on the ex-dividend date. */
  price: string
  /** As typed; without it the shares follow from the dividend and the price. */
  shares?: string
  /** As they are in the books, until something changes that they follow from. */
  kept?: { shares: string; basis: string }
}

/** What the form is about: a new record, one that lacks its units, or one to correct. */
export interface RecordedDividend {
  asset: SimpleAsset
  record?: DividendRecord
}

export const formKind = ({ record }: RecordedDividend): 'manual' | 'inline' | 'edit' =>
  !record ? 'manual' : record.status === 'pending' ? 'inline' : 'edit'

export const dividendCurrencies = [
  { value: 'CNY', label: '人民币 (CNY)', short: '人民币' },
  { value: 'HKD', label: '港币 (HKD)', short: '港币' },
  { value: 'USD', label: '美元 (USD)', short: '美元' },
  { value: 'EUR', label: '欧元 (EUR)', short: '欧元' },
  { value: 'JPY', label: '日元 (JPY)', short: '日元' },
  { value: 'GBP', label: '英镑 (GBP)', short: '英镑' },
]

const text = (figure: number | null | undefined) => (figure ? String(figure) : '')

export function fillForm({ asset, record }: RecordedDividend): DividendForm {
  const begun: DividendForm = {
    exDate: record?.ex_date ?? '',
    perUnit: text(record?.cash_div_tax),
    quantity: '',
    note: '',
    currency: record?.currency || asset.original_currency || 'CNY',
    receivedIn: '',
    syncs: false,
    mode: asset.dividend_mode ?? 'cash',
    price: '',
  }
  if (!record || record.status === 'pending') return begun
  const stored: DividendForm = {
    ...begun,
    quantity: text(record.quantity),
    note: record.note ?? '',
    currency: record.currency || 'CNY',
    rate: text(record.exchange_rate) || undefined,
    receivedIn: record.actual_currency ?? '',
    syncs: record.has_transaction,
    mode: 'cash',
  }
  if (!record.has_transaction || record.sub_type !== 'reinvest') return stored
  const reinvested: DividendForm = { ...stored, mode: 'reinvest', price: text(record.nav_price) }
  const shares = text(record.reinvest_shares)
  return shares ? { ...reinvested, kept: { shares, basis: basisOf(reinvested) } } : reinvested
}

const basisOf = ({ perUnit, quantity, price }: DividendForm) => [perUnit, quantity, price].join()

/** Before tax, in the dividend's currency. */
export const grossOf = ({ perUnit, quantity }: DividendForm): number =>
  round(numberIn(perUnit) * numberIn(quantity), 2)

/** Whether the money came in another currency than the dividend's. */
export const isExchanged = ({ receivedIn, currency }: DividendForm) =>
  receivedIn !== '' && receivedIn !== currency

/** Money of another currency goes to no account that pays for the holding. Hong Kong Connect pays out CNY alone. */
export const reachesAccount = (form: DividendForm, asset: SimpleAsset) =>
  asset.is_hk_connect === true || !isExchanged(form)

/** What the dividend bought, while nobody typed it. */
export function sharesOf(form: DividendForm): string {
  const shares = grossOf(form) / numberIn(form.price)
  if (form.shares === undefined && form.kept?.basis === basisOf(form)) return form.kept.shares
  return form.shares ?? (shares > 0 && Number.isFinite(shares) ? figureText(shares, 4) : '')
}

type Field = keyof DividendForm | 'tax'

/** What was typed of tax and receipt: one of the two, or neither. */
export interface TypedReceipt {
  tax: string
  received: string
}

export function formProblem(
  form: DividendForm,
  typed: TypedReceipt,
  stored?: number | null,
): { field: Field; text: string } | undefined {
  const gross = grossOf(form)
  const isAbove0 = (value: string) => numberIn(value) > 0
  const amount = (field: 'perUnit' | 'quantity', name: string) =>
    isAbove0(form[field])
      ? undefined
      : { field, text: form[field] ? `${name}须是大于 0 的数字` : '请填写完整信息' }
  if (!form.exDate) return { field: 'exDate', text: '请填写完整信息' }
  const missing = amount('perUnit', '每份分红') ?? amount('quantity', '份额')
  if (missing) return missing
  if (form.rate !== undefined && form.currency !== 'CNY' && !isAbove0(form.rate)) {
    return { field: 'rate', text: '汇率须是大于 0 的数字' }
  }
  if (form.mode === 'reinvest') {
    if (form.syncs && !isAbove0(form.price)) return { field: 'price', text: '请填写除息日净值' }
    if (form.syncs && !isAbove0(sharesOf(form))) return { field: 'shares', text: '再投份额须是大于 0 的数字' }
    return undefined
  }
  const tax = readNumber(typed.tax)
  const received = readNumber(typed.received)
  if ((typed.tax && tax === undefined) || (tax ?? 0) < 0) return { field: 'tax', text: '请输入有效的红利税' }
  if ((tax ?? 0) >= gross) return { field: 'tax', text: '红利税须小于应得分红' }
  if (typed.received && !isAbove0(typed.received)) return { field: 'tax', text: '请输入有效的实际到账' }
  // What is on record may be more than the market tells of.
  if (!isExchanged(form) && (received ?? 0) > gross && received !== stored) {
    return { field: 'tax', text: '实际到账不能大于应得分红' }
  }
  return undefined
}

/**
 * What was received goes along only when it was typed: otherwise it follows the amount before tax, also after a
 * correction.
 */
export function dividendPayload(
  form: DividendForm,
  about: RecordedDividend,
  typed: TypedReceipt & { rate: number | null; source: MoneySource },
): DividendRecordPayload {
  const isEdit = formKind(about) === 'edit'
  const isCash = form.mode === 'cash'
  const tax = numberIn(typed.tax)
  const received = numberIn(typed.received)
  const actual = isCash ? received || (tax && round(grossOf(form) - tax, 2)) : 0
  const exchanged = isCash && isExchanged(form)
  const rate = form.rate === undefined ? typed.rate : numberIn(form.rate)
  const ids = sourceIds(reachesAccount(form, about.asset) ? typed.source : noSource)
  return {
    asset_id: about.asset.id,
    ex_date: form.exDate,
    cash_div_tax: numberIn(form.perUnit),
    quantity: numberIn(form.quantity),
    currency: form.currency,
    note: form.note.trim() || null,
    ...(actual > 0 ? { actual_amount: actual } : isEdit && { actual_amount: null }),
    ...(form.currency !== 'CNY' && !exchanged && rate && { exchange_rate: rate }),
    ...(exchanged && { actual_currency: form.receivedIn }),
    ...(!form.syncs && isEdit && { sync_transaction: false }),
    ...(form.syncs && { sync_transaction: true, dividend_type: form.mode }),
    ...(form.syncs && isCash && { ...(isEdit && { linked_asset_id: null }), ...ids }),
    ...(form.syncs &&
      !isCash && { nav_price: numberIn(form.price), reinvest_shares: numberIn(sharesOf(form)) }),
  }
}

const isCounted = ({ status }: DividendRecord) => status !== 'pending'

export const recordOfDay = (records: DividendRecord[], date: string): DividendRecord | undefined =>
  records.find((record) => isCounted(record) && record.ex_date === date)

/** A record so close that it may be the same dividend. */
export const recordNearby = (records: DividendRecord[], date: string): DividendRecord | undefined =>
  records.find((record) => {
    const days = Math.abs(daysBetween(record.ex_date, date))
    return isCounted(record) && days >= 1 && days <= 7
  })
