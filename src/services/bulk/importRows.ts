import type { Asset } from '@/records/assets'
import type { DuplicateHint, StatementParseRow, TradeParseItem } from '@/records/imports'
import { round } from '@/records/numbers'
import type { BackfillItem } from '@/records/simpleTransactions'
import { automaticFeeRate, figureText, numberIn } from '@/services/trades/trade'
import { calcFeeFromInclusiveAmount } from '@/services/trades/feeMath'
import { readNumber } from '@/utils/numberInput'
import type { DirectionChoice } from './backfill'

/** A trade read from a picture or a statement, to be looked through. What was printed or typed stands as it is. */
export interface ImportRow {
  key: number
  assetId: string
  assetName: string
  portfolioId: string
  rawDate: string
  rawDirection: string
  date: string
  /** Nothing until somebody says which. */
  choice: DirectionChoice | ''
  amount: string
  price: string
  quantity: string
  fee: string
  /** The price of its day, where none was printed. */
  found?: { date: string; price: string }
  isInvalid: boolean
  error: string
  isDuplicate: boolean
  duplicateDate: string
  duplicate?: DuplicateHint
  /** It may belong to another asset. */
  isDoubtful: boolean
  isIncome: boolean
  remark: string
  isSelected: boolean
  isEdited: boolean
}

const text = (value: number | null | undefined, decimals: number) =>
  value === null || value === undefined ? '' : String(round(value, decimals))

function rowOf(item: TradeParseItem | StatementParseRow): ImportRow {
  const { direction, sub_type, state } = item
  const row: ImportRow = {
    key: item.row_index,
    ...{ assetId: '', assetName: '', portfolioId: '', rawDate: '', rawDirection: '', remark: '', error: '' },
    date: item.trade_date || '',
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
    ...{ isDoubtful: false, isIncome: false, isSelected: false, isEdited: false },
  }
  return row
}

export function rowOfPicture(item: TradeParseItem): ImportRow {
  const row = rowOf(item)
  row.rawDate = item.raw_date ?? ''
  row.rawDirection = item.raw_direction ?? ''
  row.isDoubtful = Boolean(item.asset_match_warning)
  return { ...row, isSelected: canSelectAll(row) }
}

export function rowOfStatement(item: StatementParseRow): ImportRow {
  const row = rowOf(item)
  Object.assign(row, {
    ...{ assetId: item.asset_id, assetName: item.asset_name, portfolioId: item.portfolio_id },
    ...{ remark: item.remark ?? '', error: item.error ?? '' },
    isIncome: Boolean(item.is_probably_money_fund_income),
  })
  return { ...row, isSelected: canSelectAll(row) }
}

export interface ImportFigures {
  amount: number
  price: number
  quantity: number
  fee: number
}

const isDividend = ({ choice }: ImportRow) => choice === 'cash' || choice === 'reinvest'

/**
 * What a row comes to: printed figures as they are, missing ones worked out. A fee that isn't printed is what was paid
 * beyond the units, and only without those the one by the fund's rate.
 */
export function importFigures(row: ImportRow, asset: Partial<Asset> = {}): ImportFigures {
  const price = numberIn(row.price || (row.found?.date === row.date ? row.found.price : ''))
  const [amount, units] = [numberIn(row.amount), numberIn(row.quantity)]
  if (isDividend(row)) return { amount, price, quantity: units, fee: 0 }
  const base = round(price * units, 2)
  const isBuy = row.choice !== 'sell'
  const between = round(isBuy ? amount - base : base - amount, 2)
  const byRate = calcFeeFromInclusiveAmount(amount, automaticFeeRate({ type: isBuy ? 'buy' : 'sell', asset }))
  const missing = base > 0 ? (amount > 0 && between > 0 ? between : 0) : (byRate ?? 0)
  const fee = row.fee.trim() ? numberIn(row.fee) : missing
  const net = isBuy ? amount - fee : amount
  const quantity = units || (price > 0 && net > 0 ? round(net / price, 4) : 0)
  const worth = round(price * quantity, 2)
  // A sale is told without its fee; for a buy stands what was paid.
  return {
    amount: isBuy ? amount || (worth && round(worth + fee, 2)) : worth || amount,
    price,
    quantity,
    fee,
  }
}

/** Some figure that counts is still missing. */
export function lacksFigures(row: ImportRow, asset?: Partial<Asset>): boolean {
  const { amount, price, quantity } = importFigures(row, asset)
  return row.choice === 'cash' ? amount <= 0 : price <= 0 || quantity <= 0
}

export const isIncomplete = (row: ImportRow, asset?: Partial<Asset>) =>
  !row.isInvalid && Boolean(row.choice) && lacksFigures(row, asset)
export const isImportable = (row: ImportRow, asset?: Partial<Asset>) =>
  !row.isInvalid && Boolean(row.choice) && !lacksFigures(row, asset)
/** Ticked together with the others; what may be there already only by hand. */
export const canSelectAll = (row: ImportRow, asset?: Partial<Asset>) =>
  isImportable(row, asset) && Boolean(row.date) && !row.isDuplicate && !row.isIncome

export const missingText = ({ choice }: ImportRow) =>
  choice === 'reinvest'
    ? '这行「红利再投」缺少净值或再投份额。'
    : choice === 'cash'
      ? '这行「现金分红」缺少分红金额。'
      : '这行缺少净值或份额。'

/** What an edit leaves of the row's troubles: it is judged anew. */
export function editRow(row: ImportRow, change: Partial<ImportRow>): ImportRow {
  const edited = { ...row, ...change, isEdited: true }
  if (change.choice && change.choice !== row.choice) {
    if (change.choice === 'reinvest') edited.amount = '0'
    if (change.choice === 'cash') Object.assign(edited, { price: '', quantity: '' })
    if (change.choice !== 'reinvest' && row.amount === '0') edited.amount = ''
  }
  const typed = [edited.amount, edited.price, edited.quantity, edited.fee]
  const isReadable = typed.every((figure) => !figure.trim() || (readNumber(figure) ?? -1) >= 0)
  return { ...edited, isInvalid: !isReadable, error: isReadable ? '' : '有数字无法识别' }
}

/** What stands in the way of importing a ticked row. */
export function importProblem(row: ImportRow, today: string, asset?: Partial<Asset>): string {
  if (!row.choice) return '请选择方向'
  if (!row.date) return '请选择交易日期'
  if (row.date > today) return '日期不能晚于今天'
  if (row.isInvalid) return '数据有误，请先修正'
  return lacksFigures(row, asset) ? missingText(row) : ''
}

export function importItem(row: ImportRow, asset?: Partial<Asset>): BackfillItem {
  const { amount, price, quantity, fee } = importFigures(row, asset)
  const remark = row.remark.trim()
  const common = {
    tx_date: row.date,
    ...(remark && { remark }),
    // Only what the user took for another trade is saved beside its like.
    ...(row.isDuplicate && { allow_duplicate: true }),
  }
  if (row.choice === 'cash') return { direction: 'dividend', sub_type: 'cash', amount, ...common }
  if (row.choice === 'reinvest') {
    return { direction: 'dividend', sub_type: 'reinvest', amount: 0, price, quantity, ...common }
  }
  const direction = row.choice === 'sell' ? 'sell' : 'buy'
  return { direction, amount, price, quantity, fee, ...common }
}

/** "12.00": the fee of a row, where it says one. */
export const feeText = (row: ImportRow, asset?: Partial<Asset>) =>
  figureText(importFigures(row, asset).fee, 2)
