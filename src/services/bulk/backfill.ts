import type { Asset } from '@/api/assets'
import { isDate, toDate, toDay, weekday } from '@/api/days'
import { round, sum } from '@/api/numbers'
import type { BackfillItem, DuplicateQuestion, RecurringHistory } from '@/api/simpleTransactions'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import type { BuyEntryMode } from '@/services/trades/buyEntryMode'
import { customTradeLabels } from '@/services/trades/customTrade'
import { automaticFee, sizeOf, type TypedTrade } from '@/services/trades/trade'
import { dividendModes } from '@/services/trades/transactionLabels'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** One past transaction as it is being typed, or as it was laid out. What isn't typed follows from the rest. */
export interface BackfillRow {
  key: number
  date: string
  direction: BackfillItem['direction']
  subType?: BackfillItem['sub_type']
  /** Of a cash dividend. */
  dividend: string
  trade: Pick<TypedTrade, 'price' | 'priceDay' | 'fee' | 'leading' | 'size' | 'kept'>
  /** The price that was found for a day; it holds for no other one. */
  found?: { date: string; price: string }
  /** Laid out together with others. */
  batchId?: string
  /** Counts only towards the annual return: an amount without price and quantity. */
  isAmountOnly?: boolean
}

/** Rows laid out by one rule, shown as one card. */
export interface BackfillBatch {
  id: string
  title: string
  firstDate: string
  lastDate: string
  skipped: number
  /** Set when the rule began before there were prices. */
  pricesSince: string
  shown: number
}

export const directionChoices = [
  { value: 'buy', label: '买入' },
  { value: 'sell', label: '卖出' },
  ...dividendModes,
] as const
export type DirectionChoice = (typeof directionChoices)[number]['value']

/** Money that is moved into a custom asset and out of it. */
const transferChoices = (['buy', 'sell'] as const).map((value) => ({
  value,
  label: customTradeLabels[value],
}))

/** Only what comes in shares pays dividends. */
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

/** The same again on the next weekday; its price is another one. */
export function copyRow(source: BackfillRow, key: number): BackfillRow {
  const { direction, subType, dividend, trade } = source
  const { leading, size } = trade
  return { key, date: nextWeekday(source.date), direction, subType, dividend, trade: { leading, size } }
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
  const { price, priceDay, size } = row.trade
  return {
    ...row,
    direction: isDividend ? 'dividend' : choice,
    subType: isDividend ? choice : undefined,
    // An amount is no quantity.
    trade: { price, priceDay, leading, size: leading === row.trade.leading ? size : '' },
  }
}

/** On another day its units and its price are others, too. */
export const moveRow = (row: BackfillRow, date: string): BackfillRow => ({
  ...row,
  date,
  trade: { ...row.trade, kept: undefined },
})

/** A typed price holds for the day it was typed for, and for days that have none of their own. */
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
  // A custom asset has no units: one of them is one of its currency.
  const price = asset.is_custom ? '1' : priceOf(row)
  const type = row.direction === 'sell' ? 'sell' : 'buy'
  const typed = { ...row.trade, note: {}, noteItems: null }
  const fee = row.trade.fee ?? automaticFee(typed, { type, asset, price }) ?? '0'
  return { price, fee, ...(row.trade.kept ?? sizeOf(row.trade, { type, price, fee })) }
}

/** What a row comes to, said below its fields. */
export function rowNotes(row: BackfillRow, asset: Partial<Asset>): { label: string; value: number }[] {
  const { price, fee, quantity } = figuresOf(row, asset)
  const base = round(numberOrZero(price) * numberOrZero(quantity), 2)
  if (!base || asset.is_custom || choiceOf(row) === 'cash') return []
  if (choiceOf(row) === 'reinvest') return [{ label: '分红总额', value: base }]
  const isBuy = row.direction === 'buy'
  const traded = { label: isBuy ? '净买入' : '成交金额', value: base }
  // What was paid stands in its field already.
  if (isBuy && row.trade.leading === 'amount') return [traded]
  const cash = round(isBuy ? base + numberOrZero(fee) : base - numberOrZero(fee), 2)
  return [traded, { label: isBuy ? '实际支出' : '净到手', value: cash }]
}

/** What the rows of a batch come to, as they are now. */
export function sumOfRows(rows: BackfillRow[], asset: Partial<Asset>): number {
  return sum(
    rows.map((row) => numberOrZero(row.isAmountOnly ? row.trade.size : figuresOf(row, asset).amount)),
  )
}

/** Nothing was typed into it: it is no entry at all. */
export const isUntouched = ({ dividend, trade, batchId }: BackfillRow) =>
  !batchId && !dividend.trim() && !trade.size.trim() && trade.price === undefined

/** What is sent of a complete row, or why it isn't one. */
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
  if (row.isAmountOnly) return { direction, tx_date, amount: numberOrZero(row.trade.size), fee }
  const price = numberOrZero(figures.price)
  if (price <= 0) return '请先填写净值'
  if (row.trade.leading === 'amount' && fee >= numberOrZero(row.trade.size)) {
    return numberOrZero(row.trade.size) > 0 ? '手续费不小于金额' : '请填写金额'
  }
  const quantity = numberOrZero(figures.quantity)
  if (quantity <= 0) return asset.is_custom ? '请填写金额' : '请填写份额'
  if (choiceOf(row) === 'reinvest') {
    return { direction, sub_type: 'reinvest', tx_date, amount: 0, price, quantity }
  }
  const base = round(price * quantity, 2)
  // What was paid stands; only what it bought is worked out.
  const paid = row.trade.leading === 'amount' ? numberOrZero(row.trade.size) : round(base + fee, 2)
  return { direction, tx_date, amount: direction === 'buy' ? paid : base, price, quantity, fee }
}

export function duplicateQuestion(row: BackfillRow, asset: Partial<Asset>): DuplicateQuestion {
  const item = itemOf(row, asset, '9999-12-31')
  const { direction, subType, date } = row
  if (typeof item === 'string') return { direction, tx_date: null }
  return { ...item, tx_date: date, ...(direction === 'dividend' && { sub_type: subType ?? 'cash' }) }
}

export function batchRows(
  { items }: RecurringHistory,
  { direction, batchId, firstKey }: { direction: 'buy' | 'sell'; batchId: string; firstKey: number },
): BackfillRow[] {
  return items.map(({ tx_date: date, amount, price, quantity, fee }, place) => {
    const isAmountOnly = !price || !quantity
    const isByAmount = isAmountOnly || direction === 'buy'
    return {
      key: firstKey + place,
      date,
      direction,
      dividend: '',
      batchId,
      isAmountOnly,
      trade: {
        price: price ? String(price) : '',
        priceDay: date,
        fee: String(fee ?? 0),
        // A buy cost what the rule says, and brought the units that the service has worked out.
        leading: isByAmount ? 'amount' : 'quantity',
        size: String(isByAmount ? amount : quantity),
        ...(quantity && isByAmount && { kept: { amount: String(amount), quantity: String(quantity) } }),
      },
    }
  })
}

/** "第 2、5 行": a few of them by name. */
export function rowNames(numbers: number[]): string {
  const named = numbers.slice(0, 8).join('、')
  return `第 ${named}${numbers.length > 8 ? ` 等 ${numbers.length} ` : ' '}行`
}
