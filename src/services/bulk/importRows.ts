import type { Asset } from '@/api/assets'
import type { DuplicateHint, StatementParseRow, TradeParseItem } from '@/api/imports'
import { round } from '@/api/numbers'
import { isInYuan, type BackfillItem } from '@/api/simpleTransactions'
import {
  calcFeeFromAmount,
  calcFeeFromInclusiveAmount,
  calcUnitPrice,
  isOffExchangeFund,
} from '@/services/trades/feeMath'
import { automaticFeeRate, figureText } from '@/services/trades/trade'
import type { TradeMoney } from '@/services/trades/tradeMoney'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import type { DirectionChoice } from './backfill'

/**
 * A trade read from a picture or a statement, for the user to check. Figures that were read or typed aren't changed.
 */
export interface ImportRow {
  key: number
  assetId: string
  assetName: string
  portfolioId: string
  rawDate: string
  rawDirection: string
  date: string
  time?: string
  /** Empty until the type is known. */
  choice: DirectionChoice | ''
  amount: string
  price: string
  quantity: string
  fee: string
  /** The market price of the day, if none was read. */
  found?: { date: string; price: string }
  isInvalid: boolean
  error: string
  isDuplicate: boolean
  duplicateDate: string
  duplicate?: DuplicateHint
  /** An equal trade exists on the same day, but at another time. */
  isSeparate?: boolean
  /** The trade may belong to another asset. */
  isDoubtful: boolean
  isIncome: boolean
  remark: string
  /** The user wants the quantity to be calculated without a fee. */
  isFeeless?: boolean
  isSelected: boolean
  isEdited: boolean
}

const text = (value: number | null | undefined, decimals: number) =>
  value === null || value === undefined ? '' : String(round(value, decimals))

/** `key`: the position in the response. Its `row_index` is only unique per fund, and may be missing if it is 0. */
function rowOf(item: TradeParseItem | StatementParseRow, key: number): ImportRow {
  const { direction, sub_type, state } = item
  const row: ImportRow = {
    key,
    assetId: '',
    assetName: '',
    portfolioId: '',
    rawDate: '',
    rawDirection: '',
    remark: '',
    error: '',
    date: item.trade_date || '',
    time: item.trade_time,
    choice:
      state === 'need_manual' || !direction ? '' : direction === 'dividend' ? sub_type || 'cash' : direction,
    amount: text(item.amount, 2),
    price: text(item.price, 4),
    quantity: text(item.quantity, 4),
    fee: text(item.fee, 2),
    isInvalid: state === 'invalid',
    isDuplicate: Boolean(item.duplicate_level),
    duplicateDate: item.duplicate_hint_date ?? '',
    duplicate: item.duplicate_hint ?? undefined,
    isSeparate: Boolean(item.is_separate),
    isDoubtful: false,
    isIncome: false,
    isSelected: false,
    isEdited: false,
  }
  return isContradictory(row) ? { ...row, isInvalid: true, error: contradiction } : row
}

const contradiction = '数字之间对不上，请核对'

/**
 * Whether the amount differs from price times quantity by more than a fee could explain, so that a figure is wrong.
 * Amounts in CNY with prices in HKD are accepted.
 */
function isContradictory(row: ImportRow): boolean {
  const amount = numberOrZero(row.amount)
  const value = numberOrZero(row.price) * numberOrZero(row.quantity)
  if (isDividend(row) || !amount || !value || isInYuan(amount, value)) return false
  // The amount may be rounded to 0.01.
  return Math.abs(amount - value) > Math.max(numberOrZero(row.fee) + 0.01, value * 0.1)
}

export function rowOfPicture(item: TradeParseItem, key = 0): ImportRow {
  const row = rowOf(item, key)
  row.rawDate = item.raw_date ?? ''
  row.rawDirection = item.raw_direction ?? ''
  row.isDoubtful = Boolean(item.asset_match_warning)
  if (row.isInvalid) row.error = contradiction
  return { ...row, isSelected: canSelectAll(row) && !row.isDoubtful }
}

export function rowOfStatement(item: StatementParseRow, key = 0): ImportRow {
  const row = rowOf(item, key)
  Object.assign(row, {
    assetId: item.asset_id,
    assetName: item.asset_name,
    portfolioId: item.portfolio_id,
    remark: item.remark ?? '',
    error: item.error || row.error,
    isIncome: Boolean(item.is_probably_money_fund_income),
  })
  return { ...row, isSelected: canSelectAll(row) }
}

export interface ImportFigures {
  amount: number
  price: number
  quantity: number
  fee: number
  /** The amount paid in CNY through Hong Kong Connect. */
  settled?: number
}

const isDividend = ({ choice }: ImportRow) => choice === 'cash' || choice === 'reinvest'

const priceOf = ({ price, date, found }: ImportRow) =>
  numberOrZero(price || (found?.date === date ? found.price : ''))

/**
 * The fee included in the amount paid for a fund, for calculating the quantity; undefined if unknown. For
 * exchange-traded assets, the quantity can't be calculated, as the price changes during the day.
 */
function feeWithin(row: ImportRow, asset: Partial<Asset>): number | undefined {
  if (row.choice !== 'buy' || !isOffExchangeFund(asset)) return undefined
  if (row.fee.trim()) return numberOrZero(row.fee)
  const rate = automaticFeeRate({ type: 'buy', asset })
  if (rate === null) return row.isFeeless ? 0 : undefined
  return calcFeeFromInclusiveAmount(numberOrZero(row.amount), rate) ?? undefined
}

/**
 * The figures of a row. Missing ones are calculated: the fee from the amount and the quantity, or by the fund's rate
 * if one of these is missing. Brokers often list the amount without the fee.
 */
export function importFigures(row: ImportRow, asset: Partial<Asset> = {}): ImportFigures {
  const price = priceOf(row)
  const amount = numberOrZero(row.amount)
  const units = numberOrZero(row.quantity)
  if (isDividend(row)) {
    const isSettled = asset.is_hk_connect && row.choice === 'cash'
    return { amount, price, quantity: units, fee: 0, ...(isSettled && { settled: amount }) }
  }
  // If the amount of a Hong Kong Connect trade is in CNY, the fee is, too.
  if (asset.is_hk_connect && isInYuan(amount, price * units))
    return { amount, price, quantity: units, fee: numberOrZero(row.fee), settled: amount }
  const within = units ? undefined : feeWithin(row, asset)
  const quantity = units || (within === undefined ? 0 : (calcUnitPrice(amount, within, price) ?? 0))
  const value = round(price * quantity, 2)
  const beyond = amount && value ? round(row.choice === 'sell' ? value - amount : amount - value, 2) : 0
  const rate = automaticFeeRate({ type: row.choice === 'sell' ? 'sell' : 'buy', asset })
  const onTop = amount ? null : calcFeeFromAmount(value, rate)
  const fee = row.fee.trim() ? numberOrZero(row.fee) : (within ?? onTop ?? Math.max(beyond, 0))
  // The amount of a sale excludes the fee, that of a purchase includes it.
  if (row.choice === 'sell') return { amount: value || amount, price, quantity, fee }
  const lacksFee = value !== 0 && Math.abs(beyond) < 0.01
  return { amount: lacksFee ? round(value + fee, 2) : amount, price, quantity, fee }
}

/** The amount in the list and in its totals. That of a reinvested dividend is the price of its units. */
export function importMoney(row: ImportRow, asset: Partial<Asset>): TradeMoney {
  const { amount, price, quantity, settled } = importFigures(row, asset)
  const value = row.choice === 'reinvest' ? round(price * quantity, 2) : amount
  return { value, currency: settled === value ? 'CNY' : asset.original_currency || 'CNY' }
}

/** How the quantity was calculated; empty if it was read or is missing. */
export function unitsBasis(row: ImportRow, asset: Partial<Asset>): string {
  if (row.quantity || isDividend(row) || !importFigures(row, asset).quantity) return ''
  if (row.fee.trim()) return '已按净值+手续费推算'
  const rate = automaticFeeRate({ type: 'buy', asset })
  return rate === null ? '已按净值推算（未计手续费）' : `已按净值+费率(${rate}%)推算`
}

/** Whether the quantity could be calculated if the fee were known. */
export const lacksOnlyFee = (row: ImportRow, asset: Partial<Asset>) =>
  !importFigures(row, asset).quantity && importFigures({ ...row, isFeeless: true }, asset).quantity > 0

/** Whether the date or a required figure is missing. */
function lacksDetails(row: ImportRow, asset?: Partial<Asset>): boolean {
  if (!row.date) return true
  const { amount, price, quantity } = importFigures(row, asset)
  return row.choice === 'cash' ? amount <= 0 : price <= 0 || quantity <= 0
}

export const isIncomplete = (row: ImportRow, asset?: Partial<Asset>) =>
  !row.isInvalid && Boolean(row.choice) && lacksDetails(row, asset)
export const isImportable = (row: ImportRow, asset?: Partial<Asset>) =>
  !row.isInvalid && Boolean(row.choice) && !lacksDetails(row, asset)
/** Whether "select all" includes the row. Possible duplicates must be selected one by one. */
export const canSelectAll = (row: ImportRow, asset?: Partial<Asset>) =>
  isImportable(row, asset) && !row.isDuplicate && !row.isIncome

export function missingText({ choice, date }: ImportRow): string {
  if (!date) return '这行缺少交易日期。'
  if (choice === 'reinvest') return '这行「红利再投」缺少净值或再投份额。'
  return choice === 'cash' ? '这行「现金分红」缺少分红金额。' : '这行缺少净值或份额。'
}

/** Applies an edit, and clears the errors that it may have fixed. */
export function editRow(row: ImportRow, change: Partial<ImportRow>): ImportRow {
  const edited = { ...row, ...change, isEdited: true }
  if (change.choice && change.choice !== row.choice) {
    if (change.choice === 'reinvest') edited.amount = '0'
    if (change.choice === 'cash') Object.assign(edited, { price: '', quantity: '' })
    if (change.choice !== 'reinvest' && row.amount === '0') edited.amount = ''
  }
  const typed = [edited.amount, edited.price, edited.quantity, edited.fee]
  const isReadable = typed.every((figure) => !figure.trim() || (readNumber(figure) ?? -1) >= 0)
  const error = !isReadable ? '有数字无法识别' : isContradictory(edited) ? contradiction : ''
  return { ...edited, isInvalid: error !== '', error }
}

/** Why a selected row can't be imported; empty if it can. */
export function importProblem(row: ImportRow, today: string, asset?: Partial<Asset>): string {
  if (!row.choice) return '请选择方向'
  if (!row.date) return '请选择交易日期'
  if (row.date > today) return '日期不能晚于今天'
  if (row.isInvalid) return '数据有误，请先修正'
  return lacksDetails(row, asset) ? missingText(row) : ''
}

export function importItem(row: ImportRow, asset?: Partial<Asset>): BackfillItem {
  const { amount, price, quantity, fee, settled } = importFigures(row, asset)
  const remark = row.remark.trim()
  const common = {
    tx_date: row.date,
    ...(row.time && { tx_time: row.time }),
    ...(remark && { remark }),
    ...(settled && { settled_amount: settled }),
    // Allows a duplicate only if the user selected it, or if its time shows that it is another trade.
    ...((row.isDuplicate || row.isSeparate) && { allow_duplicate: true }),
  }
  if (row.choice === 'cash') return { direction: 'dividend', sub_type: 'cash', amount, ...common }
  if (row.choice === 'reinvest') {
    return { direction: 'dividend', sub_type: 'reinvest', amount: 0, price, quantity, ...common }
  }
  const direction = row.choice === 'sell' ? 'sell' : 'buy'
  return { direction, amount, price, quantity, fee, ...common }
}

/** Omits the amount if it is the one that the backend calculates from price, quantity and fee. */
export function omitAmount(item: BackfillItem): BackfillItem {
  const { direction, price = 0, quantity = 0, fee = 0, amount } = item
  const value = round(price * quantity, 2)
  const follows = value > 0 && amount === (direction === 'buy' ? round(value + fee, 2) : value)
  return follows ? { ...item, amount: 0 } : item
}

/** The fee of a row, e.g. "12.00"; "0.00" if unknown. */
export const feeText = (row: ImportRow, asset?: Partial<Asset>) =>
  figureText(importFigures(row, asset).fee, 2)
