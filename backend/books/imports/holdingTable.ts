import type { SheetRows } from '../../spreadsheets/readWorkbook'
import { readWrittenNumber } from './written'

/** What the columns of holdings are called, in the words of different platforms; the surest name comes first. */
const columns = {
  code: ['基金代码', '产品代码', '证券代码', '代码'],
  name: ['基金名称', '产品名称', '基金简称', '证券名称', '名称', '资产'],
  org: ['销售机构名称', '销售机构', '代销机构', '销售渠道'],
  account: ['交易账户', '交易账号'],
  shares: ['持有份额', '基金份额', '持仓份额', '当前份额', '总份额', '份额'],
  nav: ['基金净值', '单位净值', '最新净值', '净值'],
  navDate: ['净值日期', '份额日期', '日期'],
  amount: ['资产情况', '市值', '参考市值', '持仓市值', '持有金额'],
  currency: ['结算币种', '币种', '币别'],
}
type Column = keyof typeof columns

/** One line of the table, asked by what its columns mean. */
export type Cells = (column: Column) => string

/** Names of columns come with line breaks, and with their units in brackets. Begun at once, a long cell takes no time. */
export const plainName = (cell: string) => cell.replace(/\s/g, '').replace(/^([^（(]*)[（(].*[)）]$/, '$1')
const isCodeName = (cell: string) => columns.code.includes(plainName(cell))

/** Without what keeps a spreadsheet from taking a code for a number, as in '000834 or ="000834". */
export const bareCode = (cell: string) => cell.trim().replace(/^(?:'|="?)|"$/g, '')
/** Platforms write codes with or without leading zeros, some with the market behind them. */
export const readCode = (cell: string) =>
  /^(\d{1,6})(?:\.(?:OF|SZ|SH))?$/i.exec(bareCode(cell))?.[1]?.padStart(6, '0')

const headOf = (sheet: SheetRows) => sheet.find((row) => row.some(isCodeName))

/** Trades have codes and units, too, and each would be taken for a holding. */
function tellsTrades(sheet: SheetRows): boolean {
  const places = (headOf(sheet) ?? []).flatMap((cell, place) =>
    /类型|方向|买卖|业务/.test(cell) ? place : [],
  )
  return sheet.some((row) => places.some((place) => /^(买入|卖出|申购|赎回)$/.test(row[place] ?? '')))
}

/**
 * The lines below the headings of the first sheet that names a column of codes, and of those that go on with the same
 * ones, as where each sales institution has a sheet: others tell the same holdings in another way. Nothing where no sheet
 * names such a column.
 */
export function readHoldingTable(sheets: SheetRows[]): Cells[] | undefined {
  const heads = sheets.map((sheet) => headOf(sheet)?.map(plainName).join('|'))
  if (heads.every((one) => one === undefined)) return undefined
  const head = heads.find((one, place) => one !== undefined && !tellsTrades(sheets[place]!))
  if (head === undefined) return []
  return sheets.filter((_, place) => heads[place] === head).flatMap(readLines)
}

/** Headings may stand in any order, below other lines, and in two lines where some are grouped. */
function readLines(rows: SheetRows): Cells[] {
  const first = rows.findIndex((row) => row.some(isCodeName))
  const codeColumn = rows[first]!.findIndex(isCodeName)
  const lines = rows.slice(first + 1, first + 3)
  const isNumber = (cell: string) => readWrittenNumber(cell) !== undefined
  const headLines = lines.findIndex(
    (row) => readCode(row[codeColumn] ?? '') || row.some(isNumber) || row.every((cell) => !cell),
  )
  const last = first + (headLines < 0 ? lines.length : headLines)
  // The line of the codes counts most, then those below it, which tell more than a group above.
  const heads = [...rows.slice(first, last + 1), ...rows.slice(Math.max(0, first - 1), first)]
  const placeOf = (names: string[]) => {
    for (const name of names) {
      for (const head of heads) {
        const place = head.findIndex((cell) => plainName(cell) === name)
        if (place >= 0) return place
      }
    }
    return -1
  }
  const places = Object.fromEntries(
    Object.entries(columns).map(([column, names]) => [column, placeOf(names)]),
  ) as Record<Column, number>
  return rows.slice(last + 1).map((row) => (column) => row[places[column]] ?? '')
}
