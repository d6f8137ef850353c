import { read, set_cptable, SSF, type CellObject, type WorkBook, type WorkSheet } from '@e965/xlsx'
import { unzipSync, zipSync } from 'fflate'

/** The rows of one sheet as texts; dates have the form 2026-03-02. */
export type SheetRows = string[][]

/** The file can't be read. The message is for the user. */
export class Unreadable extends Error {}

const limits = { rows: 20_000, columns: 200, sheets: 10, unpacked: 80 * 1024 * 1024 }

const unknown = '文件无法识别，请使用原始的 .xlsx 或 .xls 文件'
const tooLarge = '文件内容太多，请分成几个文件导入'

const begins = (content: Uint8Array, ...bytes: number[]) => bytes.every((byte, at) => content[at] === byte)

/** Returns the rows of each sheet. The caller limits memory and time, as the file may be malicious. */
export async function readWorkbook(content: Uint8Array): Promise<SheetRows[]> {
  const isOld = begins(content, 0xd0, 0xcf, 0x11, 0xe0)
  // The old format stores Chinese text in a code page of its own.
  if (isOld) set_cptable(await import('@e965/xlsx/dist/cpexcel.full'))
  const book = open(content, isOld)
  const from1904 = Boolean(book.Workbook?.WBProps?.date1904)
  return book.SheetNames.slice(0, limits.sheets).map((name) => rowsOf(book.Sheets[name]!, from1904))
}

function open(content: Uint8Array, isOld: boolean): WorkBook {
  const cells = { dense: true, cellNF: true, cellText: false, cellHTML: false, cellFormula: false }
  const options = { ...cells, sheetRows: limits.rows + 1, raw: true }
  try {
    if (begins(content, 0x50, 0x4b)) return read(unpackWithinLimit(content), { ...options, type: 'array' })
    if (isOld) return read(content, { ...options, type: 'array' })
    return read(tableText(content), { ...options, type: 'string' })
  } catch (error) {
    if (error instanceof Unreadable) throw error
    if (/password|encrypt/i.test(String(error))) throw new Unreadable('文件有密码，请去掉密码后再导入')
    throw new Unreadable(unknown, { cause: error })
  }
}

/** Repacks the file without compression, up to a limit: a few bytes could otherwise unpack to gigabytes. */
function unpackWithinLimit(content: Uint8Array): Uint8Array {
  let size = 0
  const parts = unzipSync(content, {
    filter({ name, originalSize }) {
      if (!/\.(xml|rels|bin)$/i.test(name)) return false
      size += originalSize
      if (size > limits.unpacked) throw new Unreadable(tooLarge)
      return true
    },
  })
  return zipSync(parts, { level: 0 })
}

/** Text in UTF-8, in UTF-16 with a byte order mark, or in the code page of Chinese Windows. */
function decode(content: Uint8Array): string {
  if (begins(content, 0xff, 0xfe)) return new TextDecoder('utf-16le').decode(content)
  if (begins(content, 0xfe, 0xff)) return new TextDecoder('utf-16be').decode(content)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(content)
  } catch {
    return new TextDecoder('gb18030').decode(content)
  }
}

/** Many platforms name an HTML table or tab-separated text .xls. */
function tableText(content: Uint8Array): string {
  const text = decode(content)
  if (!/<table|<workbook|\t/i.test(text)) throw new Unreadable(unknown)
  return text
}

function rowsOf(sheet: WorkSheet, from1904: boolean): SheetRows {
  const cells: (CellObject | undefined)[][] = sheet['!data'] ?? []
  if (cells.length > limits.rows) throw new Unreadable(`表格超过 ${limits.rows} 行，请分成几个文件导入`)
  const rows = Array.from(cells, (row) =>
    Array.from((row ?? []).slice(0, limits.columns), (cell) => textOf(cell, from1904)),
  )
  for (const { s: first, e: last } of sheet['!merges'] ?? []) {
    // Repeats a merged heading in all of its cells. Amounts aren't repeated.
    const cell = cells[first.r]?.[first.c]
    if (cell?.t !== 's' || first.c >= limits.columns) continue
    const text = textOf(cell, from1904)
    for (const row of rows.slice(first.r, last.r + 1)) {
      for (let column = first.c; column <= Math.min(last.c, limits.columns - 1); column++) {
        row[column] ||= text
      }
    }
  }
  return rows.map((row) => Array.from(row, (text = '') => text))
}

function textOf(cell: CellObject | undefined, from1904: boolean): string {
  if (cell?.v === undefined || cell.t === 'e') return ''
  if (typeof cell.v === 'number' && cell.z && SSF.is_date(String(cell.z))) {
    const date = SSF.parse_date_code(cell.v, { date1904: from1904 }) as { y: number; m: number; d: number }
    const digits = (value: number) => String(value).padStart(2, '0')
    if (date) return `${date.y}-${digits(date.m)}-${digits(date.d)}`
  }
  return String(cell.v).trim()
}
