import type { StatementParseResult, StatementParseRow } from '../../../src/api/imports'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { readRecords, readText, type Body } from '../../input/body'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { requireHolding } from '../holding'
import { plainName, readCode } from '../imports/holdingTable'
import { readWrittenDate, readWrittenNumber, readWrittenTime } from '../imports/textValues'
import { importHints } from './importHints'

const columns = {
  code: '基金代码',
  name: '基金名称',
  date: '交易日期',
  direction: '方向',
  dividend: '分红方式',
  amount: '金额',
  price: '净值',
  quantity: '份额',
  fee: '手续费',
  remark: '备注',
}
type Column = keyof typeof columns
type Cells = Partial<Record<Column, string>>

const directions: Record<string, Pick<StatementParseRow, 'direction' | 'sub_type'>> = {
  买入: { direction: 'buy' },
  卖出: { direction: 'sell' },
  现金分红: { direction: 'dividend', sub_type: 'cash' },
  红利再投: { direction: 'dividend', sub_type: 'reinvest' },
}
const otherWords: Record<string, keyof typeof directions> = {
  申购: '买入',
  定投: '买入',
  认购: '买入',
  转入: '买入',
  赎回: '卖出',
  转出: '卖出',
  转换转出: '卖出',
  分红: '现金分红',
  派息: '现金分红',
  红利发放: '现金分红',
  红利再投资: '红利再投',
  分红再投: '红利再投',
}

const kindOf = (word = '') => directions[word] ?? directions[otherWords[word] ?? '']

const maxTextLength = 2_000_000

/** Splits a line of a table at commas, tabs or vertical bars. Quoted cells may contain commas. */
function cellsOf(line: string, separator: string): string[] {
  if (separator !== ',') {
    // AI chats often write headings in bold.
    const inner = separator === '|' ? line.replace(/^\s*\||\|\s*$|\*\*/g, '') : line
    return inner.split(separator).map((cell) => cell.trim())
  }
  const cells: string[] = []
  for (const [, quoted, plain] of `,${line}`.matchAll(/,(?:\s*"((?:[^"]|"")*)"\s*(?=,|$)|([^,]*))/g)) {
    cells.push((quoted?.replaceAll('""', '"') ?? plain ?? '').trim())
  }
  return cells
}

/** Whether a number such as 1,234.50 was split into two cells, as it had no quotes. */
const hasSplitFigure = (cells: string[]) =>
  cells.some((cell, index) => /^\D?\d{1,3}$/.test(cell) && /^\d{3}(\.\d+)?\D?$/.test(cells[index + 1] ?? ''))

interface Line {
  line: number
  cells: Cells
  /** The cells aren't aligned with their headings. */
  isShifted: boolean
}
interface Table {
  format: 'csv' | 'tsv' | 'markdown'
  rows: Line[]
  summaries: string[]
}

/** The columns of a table and their separator; undefined if the line isn't a heading. */
function readHeading(line: string) {
  if (!line.includes(columns.code)) return undefined
  const separator = line.includes('|') ? '|' : line.includes('\t') ? '\t' : ','
  const names = cellsOf(line, separator).map(plainName)
  if (!names.includes(columns.code) || !names.includes(columns.direction)) return undefined
  const places = Object.entries(columns).map(([key, name]) => [key as Column, names.indexOf(name)] as const)
  return { separator, places, width: names.length }
}

/**
 * A table starts at its heading and ends with its summary. AI chats add other text, and sometimes write one table per
 * fund.
 */
function readTable(text: string): Table | undefined {
  let heading: ReturnType<typeof readHeading>
  let format: Table['format'] | undefined
  const rows: Line[] = []
  const summaries: string[] = []
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    const next = readHeading(line)
    if (next) {
      heading = next
      format ??= next.separator === '|' ? 'markdown' : next.separator === '\t' ? 'tsv' : 'csv'
      continue
    }
    if (line.trim().startsWith('#汇总')) {
      summaries.push(line)
      heading = undefined
    }
    if (!heading || line.trim().startsWith('```') || /^[\s|:-]*$/.test(line)) continue
    const { separator, places, width } = heading
    if (!line.includes(separator)) continue
    const texts = cellsOf(line, separator)
    const cells = Object.fromEntries(places.map(([key, place]) => [key, texts[place] ?? '']))
    const isShifted = texts.length > width && (hasSplitFigure(texts) || !readWrittenDate(cells.date!))
    rows.push({ line: index + 1, cells, isShifted })
  }
  return format && { format, rows, summaries }
}

/** Parses a number without its sign: the type of the trade determines whether money was paid or received. */
function figure(text = ''): number | null {
  const number = readWrittenNumber(text)
  return number === undefined ? null : Math.abs(number)
}
const sameCode = (one: string, other: string) =>
  one.toUpperCase().padStart(6, '0') === other.toUpperCase().padStart(6, '0')

interface HoldingTrade {
  holding: Holding
  trade: StatementParseRow
}

/**
 * Marks trades that aren't duplicates of an equal one above them: orders are often executed in equal parts at different
 * times.
 */
function markSeparate(trades: HoldingTrade[]) {
  const timesByTrade = new Map<string, string[]>()
  return trades.map(({ holding, trade }) => {
    const { trade_date, trade_time = '', direction, price, quantity } = trade
    const key = [holding.id, trade_date, direction, price, quantity].join()
    const earlier = timesByTrade.get(key) ?? []
    timesByTrade.set(key, [...earlier, trade_time])
    const isTimed = [trade_time, ...earlier].every((time) => time !== '')
    const isSeparate = earlier.length > 0 && isTimed && !earlier.includes(trade_time)
    return { holding, trade, isSeparate }
  })
}

export function readStatement(account: Account, body: Body): StatementParseResult {
  const text = readText(body.text, '表格', maxTextLength)
  const holdings = readRecords(body.assets, '资产').map(({ asset_id }) => requireHolding(account, asset_id))
  const table = readTable(text)
  if (!table) return { success: false, message: '', rows: [], unmatched_codes: [] }
  const trades: HoldingTrade[] = []
  const unmatched = new Map<string, number>()
  let ignored = 0
  for (const line of table.rows) {
    const { cells } = line
    const word = cells.direction ?? ''
    // 分红 alone may also mean a reinvested dividend.
    const kind = (word === '分红' && kindOf(cells.dividend)) || kindOf(word)
    const code = readCode(cells.code ?? '') ?? cells.code ?? ''
    const holding = holdings.find((one) =>
      sameCode(code, findInstrument(one.system_asset_id)?.code ?? one.id),
    )
    // A row with price and quantity is a trade. Without a code, it is reported as unmatched instead of being ignored.
    const isTrade = code ? word || cells.amount || cells.quantity : cells.price && cells.quantity
    if (!isTrade) ignored++
    else if (!holding) unmatched.set(code, (unmatched.get(code) ?? 0) + 1)
    else trades.push({ holding, trade: readRow(account, holding, line, kind) })
  }
  const listed = markSeparate(trades)
  const hints = importHints(account, listed)
  return {
    success: true,
    rows: listed.map(({ trade }, index) => ({ ...trade, ...hints[index] })),
    format_detected: table.format,
    stats: { rows_seen: table.rows.length, ignored_non_trade: ignored, money_fund_income_count: 0 },
    unmatched_codes: [...unmatched].map(([code, count]) => ({ code, count })),
    summary_check: checkSummary(table),
  }
}

function readRow(
  account: Account,
  holding: Holding,
  { cells, line: row_index, isShifted }: Line,
  kind: ReturnType<typeof kindOf>,
): StatementParseRow {
  const date = readWrittenDate(cells.date ?? '') ?? ''
  const isKnownDay = date !== '' && date <= account.today
  const written = isShifted ? [] : [cells.amount, cells.price, cells.quantity, cells.fee]
  const [amount = null, price = null, quantity = null, fee = null] = written.map(figure)
  const problem = isShifted
    ? '这一行的列比表头多，金额里的逗号可能没有加引号'
    : written.some((cell) => cell && figure(cell) === null)
      ? '有数字无法识别'
      : ''
  const unknownDirection = cells.direction ? `方向「${cells.direction}」无法识别` : '没有写明方向'
  return {
    row_index,
    asset_id: holding.id,
    asset_name: account.book.nameOf(holding),
    portfolio_id: holding.portfolio_id,
    trade_date: isKnownDay ? date : '',
    trade_time: readWrittenTime(cells.date ?? ''),
    direction: kind?.direction ?? '',
    sub_type: kind?.sub_type ?? '',
    amount,
    price,
    quantity,
    fee,
    remark: isShifted ? '' : (cells.remark ?? ''),
    state: problem ? 'invalid' : kind ? 'ready' : 'need_manual',
    error: problem || (!kind && unknownDirection) || (isKnownDay ? '' : '日期无法识别'),
    is_probably_money_fund_income:
      kind?.sub_type === 'reinvest' && price === 1 && (quantity ?? 0) > 0 && (quantity ?? 0) < 100,
  }
}

/** The AI chat is asked to add a summary, which shows whether rows are missing. */
function checkSummary({ rows, summaries }: Table): StatementParseResult['summary_check'] {
  const declared = summaries.flatMap((line) => {
    const figures = /总行数=(\d+)\s+买入合计=([\d.,]+)\s+卖出合计=([\d.,]+)/.exec(line)
    return figures ? [figures] : []
  })
  if (!declared.length) return { declared: false }
  const total = (direction: string) =>
    round(
      rows
        .filter(({ cells }) => (otherWords[cells.direction ?? ''] ?? cells.direction) === direction)
        .reduce((all, { cells }) => all + (figure(cells.amount) ?? 0), 0),
      2,
    )
  const totals = [rows.length, total('买入'), total('卖出')]
  const names = ['总行数', '买入合计', '卖出合计']
  const mismatch = names.flatMap((name, index) => {
    const declaredSum = round(sum(declared.map((figures) => figure(figures[index + 1]) ?? 0)), 2)
    return Math.abs(declaredSum - totals[index]!) < 0.01
      ? []
      : [`${name}应为 ${declaredSum}，实际 ${totals[index]}`]
  })
  return { declared: true, consistent: !mismatch.length, mismatch }
}
