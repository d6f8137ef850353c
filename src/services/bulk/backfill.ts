import type { Asset } from '@/api/assets'
import { isDate, toDate, toDay, weekday } from '@/api/days'
import { round, sum } from '@/api/numbers'
import type { BackfillItem, DuplicateParams, RecurringHistory } from '@/api/simpleTransactions'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import type { BuyEntryMode } from '@/services/trades/buyEntryMode'
import { customTradeLabels } from '@/services/trades/customTrade'
import { automaticFee, sizeOf, type TypedTrade } from '@/services/trades/trade'
import { dividendModes } from '@/services/trades/transactionLabels'
import { toRoundedString } from '@/utils/format'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/**
 * A past transaction in the form: typed by the user, or generated for a recurring purchase or sale. Fields that
 * weren't typed are calculated.
 */
export interface BackfillRow {
  key: number
  date: string
  direction: BackfillItem['direction']
  subType?: BackfillItem['sub_type']
  /** The amount of a cash dividend. */
  dividend: string
  trade: Pick<TypedTrade, 'price' | 'priceDay' | 'fee' | 'leading' | 'size'> & {
    /** Exact figures, used instead of calculated ones while price and fee are the same. */
    kept?: RowFigures
    /**
     * The amount or quantity that was typed before the user switched to the other one, if there was no price to
     * convert it.
     */
    unconverted?: string
  }
  /** The market price of a day; only valid for that date. */
  found?: { date: string; price: string }
  /** The group of rows that were generated together. */
  batchId?: string
  /** An entry without price and quantity, which only affects the annual return. */
  isAmountOnly?: boolean
}

/** The rows generated for one recurring purchase or sale, shown as one card. */
export interface BackfillBatch {
  id: string
  title: string
  firstDate: string
  lastDate: string
  skipped: number
  /** The date of the first price, if the chosen start is earlier; otherwise empty. */
  pricesSince: string
  shown: number
}

export const directionChoices = [
  { value: 'buy', label: '买入' },
  { value: 'sell', label: '卖出' },
  ...dividendModes,
] as const
export type DirectionChoice = (typeof directionChoices)[number]['value']

/** Transfers to and from a custom asset. */
const transferChoices = (['buy', 'sell'] as const).map((value) => ({
  value,
  label: customTradeLabels[value],
}))

/** Only shares and funds pay dividends. */
export function choicesFor({ type, unit, is_custom }: Partial<Asset>) {
  if (is_custom) return transferChoices
  return getAssetUnit(type, unit).key === 'share' ? directionChoices : directionChoices.slice(0, 2)
}

export const choiceOf = ({ direction, subType }: BackfillRow): DirectionChoice =>
  direction === 'dividend' ? (subType ?? 'cash') : direction
export const directionLabel = (row: BackfillRow, asset: Partial<Asset>) =>
  [...choicesFor(asset), ...directionChoices].find(({ value }) => value === choiceOf(row))!.label

const leadingIn = (mode: BuyEntryMode) => (mode === 'amount' ? ('amount' as const) : ('quantity' as const))

export const emptyRow = (key: number, date: string, mode: BuyEntryMode): BackfillRow => ({
  key,
  date,
  direction: 'buy',
  dividend: '',
  trade: { leading: leadingIn(mode), size: '' },
})

/** The row's amount or quantity; empty if the row has only the other one. */
const sizeIn = ({ trade }: BackfillRow, leading: TypedTrade['leading']) =>
  leading === trade.leading ? trade.size : (trade.kept?.[leading] ?? '')

/** Copies a row to the next working day, without its price. */
export function copyRow(source: BackfillRow, key: number, mode: BuyEntryMode): BackfillRow {
  const { direction, subType, dividend } = source
  const leading = direction === 'buy' ? leadingIn(mode) : 'quantity'
  const trade = { leading, size: sizeIn(source, leading) }
  return { key, date: nextWeekday(source.date), direction, subType, dividend, trade }
}

function nextWeekday(date: string): string {
  if (!isDate(date)) return ''
  let next = toDay(date) + 1
  while (weekday(next) % 6 === 0) next++
  return toDate(next)
}

export function changeDirection(row: BackfillRow, choice: DirectionChoice, mode: BuyEntryMode): BackfillRow {
  if (choice === choiceOf(row)) return row
  const isDividend = choice === 'cash' || choice === 'reinvest'
  const leading = choice === 'buy' ? leadingIn(mode) : 'quantity'
  const { price, priceDay, fee } = row.trade
  return {
    ...row,
    direction: isDividend ? 'dividend' : choice,
    subType: isDividend ? choice : undefined,
    isAmountOnly: row.isAmountOnly && !isDividend,
    trade: {
      price: price || undefined,
      priceDay,
      leading,
      size: sizeIn(row, leading),
      ...(!isDividend && { fee }),
    },
  }
}

/** Discards the stored quantity and amount, as another date has another price. */
export const moveRow = (row: BackfillRow, date: string): BackfillRow => ({
  ...row,
  date,
  trade: { ...row.trade, kept: undefined },
})

/** A typed price is valid for the day for which it was typed, and for days without a market price. */
export function priceOf({ date, trade: { price, priceDay }, found }: BackfillRow): string {
  const ofDay = found?.date === date ? found.price : undefined
  return price !== undefined && (ofDay === undefined || priceDay === date) ? price : (ofDay ?? '')
}

export interface RowFigures {
  price: string
  fee: string
  quantity: string
  amount: string
}

export function figuresOf(row: BackfillRow, asset: Partial<Asset>): RowFigures {
  // A custom asset has no units: its quantity is the amount.
  const price = asset.is_custom ? '1' : priceOf(row)
  const type = row.direction === 'sell' ? 'sell' : 'buy'
  const typed = { ...row.trade, note: {}, noteItems: null }
  const fee = row.trade.fee ?? automaticFee(typed, { type, asset, price }) ?? '0'
  const { kept } = row.trade
  if (kept?.price === price && kept.fee === fee) return kept
  return { price, fee, ...sizeOf(row.trade, { type, price, fee }) }
}

/**
 * Lets the user type the quantity of a purchase instead of the amount, or the other way round. Without a price, the
 * typed figure can't be converted. It is then kept until the user switches back.
 */
export function changeEntryMode(row: BackfillRow, mode: BuyEntryMode, asset: Partial<Asset>): BackfillRow {
  const { trade } = row
  const leading = leadingIn(mode)
  if (leading === trade.leading) return row
  const figures = figuresOf(row, asset)
  const converted = figures[leading]
  // The automatic fee may differ by 0.01 when it is calculated from the other figure.
  const { fee } = figuresOf({ ...row, trade: { ...trade, leading, size: converted } }, asset)
  // Keep both figures: after switching back, the typed one would otherwise have rounding errors.
  const change = converted
    ? { size: converted, kept: { ...figures, fee }, unconverted: undefined }
    : { size: trade.unconverted ?? '', unconverted: trade.size }
  return { ...row, trade: { ...trade, leading, ...change } }
}

/** The calculated amounts, shown below the fields of a row. */
export function rowNotes(row: BackfillRow, asset: Partial<Asset>): { label: string; value: number }[] {
  const { price, fee, quantity, amount } = figuresOf(row, asset)
  const base = round(numberOrZero(price) * numberOrZero(quantity), 2)
  if (!base || asset.is_custom || choiceOf(row) === 'cash') return []
  if (choiceOf(row) === 'reinvest') return [{ label: '分红总额', value: base }]
  const isBuy = row.direction === 'buy'
  // The user typed the amount paid, so it isn't repeated below the fields.
  if (isBuy && row.trade.leading === 'amount') {
    return [{ label: '净买入', value: round(numberOrZero(amount) - numberOrZero(fee), 2) }]
  }
  const traded = { label: isBuy ? '净买入' : '成交金额', value: base }
  const cash = round(isBuy ? base + numberOrZero(fee) : base - numberOrZero(fee), 2)
  return [traded, { label: isBuy ? '实际支出' : '净到手', value: cash }]
}

export function sumOfRows(rows: BackfillRow[], asset: Partial<Asset>): number {
  return sum(
    rows.map((row) => numberOrZero(row.isAmountOnly ? row.trade.size : figuresOf(row, asset).amount)),
  )
}

/** Whether nothing was typed into the row, so that it can be ignored. */
export const isUntouched = ({ dividend, trade, batchId }: BackfillRow) =>
  !batchId && !dividend.trim() && !trade.size.trim() && !trade.unconverted && trade.price === undefined

/** The data to send, or the reason why the row is incomplete. */
export function itemOf(row: BackfillRow, asset: Partial<Asset>, today: string): BackfillItem | string {
  if (!row.date) return '请先选择交易日期'
  if (row.date > today) return '日期不能晚于今天'
  const { direction, date: tx_date } = row
  if (choiceOf(row) === 'cash') {
    const amount = numberOrZero(row.dividend)
    return amount > 0 ? { direction, sub_type: 'cash', tx_date, amount } : '请填写分红金额'
  }
  const figures = figuresOf(row, asset)
  const fee = figures.fee.trim() ? readNumber(figures.fee) : 0
  if (fee === undefined || fee < 0) return '手续费有误'
  const typed = numberOrZero(row.trade.size)
  const amountProblem = typed > 0 ? '手续费不小于金额' : '请填写金额'
  if (row.isAmountOnly) return fee < typed ? { direction, tx_date, amount: typed, fee } : amountProblem
  const price = numberOrZero(figures.price)
  if (price <= 0) return '请先填写净值'
  if (row.trade.leading === 'amount' && fee >= typed) return amountProblem
  const quantity = numberOrZero(figures.quantity)
  if (quantity <= 0) return asset.is_custom ? '请填写金额' : '请填写份额'
  if (choiceOf(row) === 'reinvest') {
    return { direction, sub_type: 'reinvest', tx_date, amount: 0, price, quantity }
  }
  const base = round(price * quantity, 2)
  // Keeps a typed amount exactly; the quantity is calculated from it.
  const paid = row.trade.leading === 'amount' ? typed : round(base + fee, 2)
  return { direction, tx_date, amount: direction === 'buy' ? paid : base, price, quantity, fee }
}

/** The data for finding duplicates; without a date if the row is incomplete. */
export function duplicateParams(row: BackfillRow, asset: Partial<Asset>): DuplicateParams {
  const item = itemOf(row, asset, '9999-12-31')
  return typeof item === 'string' ? { direction: row.direction, tx_date: null } : item
}

export function batchRows(
  { items }: RecurringHistory,
  { direction, batchId, firstKey }: { direction: 'buy' | 'sell'; batchId: string; firstKey: number },
): BackfillRow[] {
  return items.map(({ tx_date: date, ...item }, index) => {
    // The service may send figures as texts, or with more decimals than the fields have.
    const amount = toRoundedString(item.amount, 2)
    const price = toRoundedString(item.price, 4)
    const quantity = toRoundedString(item.quantity, 4)
    const fee = toRoundedString(item.fee, 2) || '0'
    const isAmountOnly = !Number(price) || !Number(quantity)
    const isByAmount = isAmountOnly || direction === 'buy'
    return {
      key: firstKey + index,
      date,
      direction,
      dividend: '',
      batchId,
      isAmountOnly,
      trade: {
        price: isAmountOnly ? '' : price,
        priceDay: date,
        fee,
        // A generated purchase has the chosen amount, and the quantity calculated by the backend.
        leading: isByAmount ? 'amount' : 'quantity',
        size: isByAmount ? amount : quantity,
        ...(direction === 'buy' && !isAmountOnly && { kept: { price, fee, quantity, amount } }),
      },
    }
  })
}

/** Lists row numbers, e.g. "第 2、5 行"; at most eight. */
export function rowNames(numbers: number[]): string {
  const named = numbers.slice(0, 8).join('、')
  return `第 ${named}${numbers.length > 8 ? ` 等 ${numbers.length} ` : ' '}行`
}
