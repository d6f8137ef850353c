import type { DividendMode } from '@/api/assets'
import type { SimpleAsset } from '@/api/catalogue'
import { daysBetween } from '@/api/days'
import type { DividendRecord, DividendRecordPayload } from '@/api/dividends'
import { round } from '@/api/numbers'
import { emptyReceipt, type TypedReceipt } from '@/services/trades/dividend'
import { noSource, sourceIds, storedSource, type MoneySource } from '@/services/trades/moneySource'
import { figureText } from '@/services/trades/trade'
import type { LinkedFields } from '@/utils/mergeEdits'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** The form for recording a dividend by hand, or correcting one. */

export interface DividendForm {
  exDate: string
  perUnit: string
  quantity: string
  note: string
  currency: string
  /** The exchange rate to CNY, if the user changed it. */
  rate?: string
  /** The currency of the payment, if it isn't the dividend's; otherwise empty. */
  receivedIn: string
  receipt: TypedReceipt
  /** Also records a transaction. */
  syncs: boolean
  mode: DividendMode
  /** The account that receives the payment, once chosen. */
  source?: MoneySource
  /** Price per unit on the ex-dividend date, for reinvestment. */
  price: string
  /** Reinvested units, if typed; otherwise calculated from dividend and price. */
  shares?: string
  /** Reinvested units as stored, used until one of the fields in `basis` changes. */
  kept?: { shares: string; basis: string }
}

/**
 * Without `record`, the form creates a dividend. It completes a pending record, which has no quantity, and corrects
 * any other.
 */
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

/** The fields that depend on each other, see `LinkedFields`. */
export const linkedFields = [
  ['perUnit', 'currency', 'rate', 'receivedIn', 'receipt'],
  ['syncs', 'mode', 'source', 'price', 'shares', 'kept'],
] satisfies LinkedFields<DividendForm>

const text = (figure: number | null | undefined) => (figure ? String(figure) : '')

export function fillForm({ asset, record }: RecordedDividend): DividendForm {
  const initial: DividendForm = {
    exDate: record?.ex_date ?? '',
    perUnit: text(record?.cash_div_tax),
    quantity: '',
    note: '',
    currency: record?.currency || asset.original_currency || 'CNY',
    receivedIn: '',
    receipt: emptyReceipt(),
    syncs: false,
    mode: asset.dividend_mode ?? 'cash',
    price: '',
  }
  if (!record || record.status === 'pending') return initial
  const stored: DividendForm = {
    ...initial,
    quantity: text(record.quantity),
    note: record.note ?? '',
    currency: record.currency || 'CNY',
    rate: text(record.exchange_rate) || undefined,
    receivedIn: record.actual_currency ?? '',
    receipt: { field: 'actual', tax: '', actual: text(record.actual_amount) },
    syncs: record.has_transaction,
    mode: 'cash',
    ...(record.has_transaction && { source: storedSource(record) }),
  }
  if (!record.has_transaction || record.sub_type !== 'reinvest') return stored
  const reinvested: DividendForm = { ...stored, mode: 'reinvest', price: text(record.nav_price) }
  const shares = text(record.reinvest_shares)
  return shares ? { ...reinvested, kept: { shares, basis: basisOf(reinvested) } } : reinvested
}

const basisOf = ({ perUnit, quantity, price }: DividendForm) => [perUnit, quantity, price].join()

/** Before tax, in the dividend's currency. */
export const grossOf = ({ perUnit, quantity }: DividendForm): number =>
  round(numberOrZero(perUnit) * numberOrZero(quantity), 2)

/** Whether the dividend is paid out in another currency. A reinvested one isn't paid out. */
export const isExchanged = ({ mode, receivedIn, currency }: DividendForm) =>
  mode === 'cash' && receivedIn !== '' && receivedIn !== currency

/**
 * Whether the payment can go to the holding's cash account, which only takes the holding's currency. Hong Kong
 * Connect always pays in CNY.
 */
export const fitsCashAccount = (form: DividendForm, asset: SimpleAsset) =>
  asset.is_hk_connect === true || !isExchanged(form)

/** The reinvested units: typed, stored or calculated. */
export function sharesOf(form: DividendForm): string {
  const shares = grossOf(form) / numberOrZero(form.price)
  if (form.shares === undefined && form.kept?.basis === basisOf(form)) return form.kept.shares
  return form.shares ?? (shares > 0 && Number.isFinite(shares) ? figureText(shares, 4) : '')
}

/** The tax or the received amount, as typed: at most one of them is filled. */
const receiptOf = ({ receipt: { field, tax, actual } }: DividendForm) =>
  field === 'tax' ? { tax, received: '' } : { tax: '', received: actual }

/** The first invalid field. `stored`: the received amount that is already recorded. */
export function formProblem(
  form: DividendForm,
  stored?: number | null,
): { field: keyof DividendForm; text: string } | undefined {
  const gross = grossOf(form)
  const isAbove0 = (value: string) => numberOrZero(value) > 0
  const amount = (field: 'perUnit' | 'quantity', name: string) =>
    isAbove0(form[field])
      ? undefined
      : { field, text: form[field] ? `${name}须是大于 0 的数字` : '请填写完整信息' }
  if (!form.exDate) return { field: 'exDate', text: '请填写完整信息' }
  const missing = amount('perUnit', '每份分红') ?? amount('quantity', '份额')
  if (missing) return missing
  if (form.rate !== undefined && form.currency !== 'CNY' && !isExchanged(form) && !isAbove0(form.rate)) {
    return { field: 'rate', text: '汇率须是大于 0 的数字' }
  }
  if (form.mode === 'reinvest') {
    if (form.syncs && !isAbove0(form.price)) return { field: 'price', text: '请填写除息日净值' }
    if (form.syncs && !isAbove0(sharesOf(form))) return { field: 'shares', text: '再投份额须是大于 0 的数字' }
    return undefined
  }
  const typed = receiptOf(form)
  const tax = readNumber(typed.tax)
  const received = readNumber(typed.received)
  if ((typed.tax && tax === undefined) || (tax ?? 0) < 0)
    return { field: 'receipt', text: '请输入有效的红利税' }
  if ((tax ?? 0) >= gross) return { field: 'receipt', text: '红利税须小于应得分红' }
  if (typed.received && !isAbove0(typed.received)) return { field: 'receipt', text: '请输入有效的实际到账' }
  // A stored amount may be higher than the calculated one: accept it unchanged.
  if (!isExchanged(form) && (received ?? 0) > gross && received !== stored) {
    return { field: 'receipt', text: '实际到账不能大于应得分红' }
  }
  return undefined
}

/**
 * Sends the received amount only if it was typed. Otherwise the backend calculates it, also after later corrections.
 */
export function dividendPayload(
  form: DividendForm,
  about: RecordedDividend,
  /** Apply unless the user has typed another exchange rate, or chosen another account. */
  defaults: { rate: number | null; source: MoneySource },
): DividendRecordPayload {
  const { record } = about
  const isEdit = formKind(about) === 'edit'
  const isCash = form.mode === 'cash'
  const typed = receiptOf(form)
  const { source = defaults.source } = form
  const tax = numberOrZero(typed.tax)
  const received = numberOrZero(typed.received)
  const actual = isCash ? received || (tax && round(grossOf(form) - tax, 2)) : 0
  const exchanged = isExchanged(form)
  const rate = form.rate === undefined ? defaults.rate : numberOrZero(form.rate)
  const ids = sourceIds(fitsCashAccount(form, about.asset) ? source : noSource)
  // The service may omit the account that received the dividend: then it stays, unless the user chooses another.
  const isAccountUnknown = record?.linked_asset_id === undefined && record?.cash_account_id === undefined
  const replacesAccount = isEdit && !(isAccountUnknown && source.kind === 'none')
  return {
    asset_id: about.asset.id,
    ex_date: form.exDate,
    cash_div_tax: numberOrZero(form.perUnit),
    quantity: numberOrZero(form.quantity),
    currency: form.currency,
    note: form.note.trim() || null,
    ...(actual > 0 ? { actual_amount: actual } : isEdit && { actual_amount: null }),
    ...(form.currency !== 'CNY' && !exchanged && rate && { exchange_rate: rate }),
    ...(exchanged && { actual_currency: form.receivedIn }),
    ...(!form.syncs && isEdit && { sync_transaction: false }),
    ...(form.syncs && { sync_transaction: true, dividend_type: form.mode }),
    ...(form.syncs && isCash && { ...(replacesAccount && { linked_asset_id: null }), ...ids }),
    ...(form.syncs &&
      !isCash && { nav_price: numberOrZero(form.price), reinvest_shares: numberOrZero(sharesOf(form)) }),
  }
}

const isCounted = ({ status }: DividendRecord) => status !== 'pending'

export const recordOfDay = (records: DividendRecord[], date: string): DividendRecord | undefined =>
  records.find((record) => isCounted(record) && record.ex_date === date)

/** A record dated 1 to 7 days before or after `date`, which may be the same dividend. */
export const recordNearby = (records: DividendRecord[], date: string): DividendRecord | undefined =>
  records.find((record) => {
    const days = Math.abs(daysBetween(record.ex_date, date))
    return isCounted(record) && days >= 1 && days <= 7
  })
