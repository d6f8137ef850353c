import type { SheetRows } from '../../spreadsheets/readWorkbook'
import { readWrittenNumber } from './textValues'

/** The column names of different platforms, the most specific first. */
const columns = {
  code: ['基金代码', '产品代码', '证券代码', '代码'],
  name: ['基金名称', '产品名称', '基金简称', '证券名称', '名称', '资产'],
  org: ['销售机构名称', '销售机构', '代销机构', '销售渠道'],
  account: ['交易账户', '交易账号'],
  shares: ['持有份额', '基金份额', '持仓份额', '当前份额', '总份额', '份额'],
  heldOn: ['份额日期'],
  nav: ['基金净值', '单位净值', '最新净值', '净值'],
  navDate: ['净值日期', '份额日期', '日期'],
  amount: ['资产情况', '市值', '参考市值', '持仓市值', '持有金额'],
  currency: ['结算币种', '币种', '币别'],
}
type Column = keyof typeof columns

/** Returns the text of a cell by the meaning of its column. */
export type Cells = (column: Column) => string

/**
 * Removes line breaks and a unit in brackets from a column name. The regular expression is anchored, so that it is
 * fast for long cells.
 */
export const plainName = (cell: string) => cell.replace(/\s/g, '').replace(/^([^（(]*)[（(].*[)）]$/, '$1')
const isCodeName = (cell: string) => columns.code.includes(plainName(cell))

/** Removes what marks a code as text in a spreadsheet, as in '000834 or ="000834". */
export const bareCode = (cell: string) => cell.trim().replace(/^(?:'|="?)|"$/g, '')
/** Codes may lack leading zeros, or end with their market. */
export const readCode = (cell: string) =>
  /^(\d{1,6})(?:\.(?:OF|SZ|SH))?$/i.exec(bareCode(cell))?.[1]?.padStart(6, '0')

const headOf = (sheet: SheetRows) => sheet.find((row) => row.some(isCodeName))

/** Lists of trades contain codes and quantities, too, but aren't holdings. */
function isTradeList(sheet: SheetRows): boolean {
  const places = (headOf(sheet) ?? []).flatMap((cell, index) =>
    /类型|方向|买卖|业务/.test(cell) ? index : [],
  )
  return sheet.some((row) => places.some((index) => /^(买入|卖出|申购|赎回)$/.test(row[index] ?? '')))
}

/**
 * Returns the rows below the heading of the first sheet with a column of codes, and of all sheets with the same
 * heading, e.g. one per platform. Other sheets contain the same holdings in another form. Undefined if no sheet has
 * such a column.
 */
export function readHoldingTable(sheets: SheetRows[]): Cells[] | undefined {
  const heads = sheets.map((sheet) => headOf(sheet)?.map(plainName).join('|'))
  if (heads.every((one) => one === undefined)) return undefined
  const head = heads.find((one, index) => one !== undefined && !isTradeList(sheets[index]!))
  if (head === undefined) return []
  return sheets.filter((_, index) => heads[index] === head).flatMap(readLines)
}

/**
 * Returns the rows below the heading, which may follow other lines and has several lines if columns are grouped. The
 * columns may be in any order.
 */
function readLines(rows: SheetRows): Cells[] {
  const first = rows.findIndex((row) => row.some(isCodeName))
  const codeColumn = rows[first]!.findIndex(isCodeName)
  const lines = rows.slice(first + 1, first + 3)
  const isNumber = (cell: string) => readWrittenNumber(cell) !== undefined
  const headLines = lines.findIndex(
    (row) => readCode(row[codeColumn] ?? '') || row.some(isNumber) || row.every((cell) => !cell),
  )
  const last = first + (headLines < 0 ? lines.length : headLines)
  // The line with the code column comes first, then those below it, which are more specific than a group above.
  const heads = [...rows.slice(first, last + 1), ...rows.slice(Math.max(0, first - 1), first)]
  const columnOf = (names: string[]) => {
    for (const name of names) {
      for (const head of heads) {
        const index = head.findIndex((cell) => plainName(cell) === name)
        if (index >= 0) return index
      }
    }
    return -1
  }
  const places = Object.fromEntries(
    Object.entries(columns).map(([column, names]) => [column, columnOf(names)]),
  ) as Record<Column, number>
  return rows.slice(last + 1).map((row) => (column) => row[places[column]] ?? '')
}
