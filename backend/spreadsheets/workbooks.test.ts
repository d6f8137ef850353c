import { read, type CellObject, type WorkBook } from '@e965/xlsx'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, onTestFinished, test } from 'vitest'
import { ask, closeBackend, openBackend, send, signIn } from '../testBackend'
import { readWorkbook } from './readWorkbook'
import { writeWorkbook } from './writeWorkbook'

const rows = Array.from({ length: 5000 }, (_, index) => [String(100_000 + index), '稳健', 100 + index, 1.5])
const columns = ['基金代码', '基金名称', '持有份额', '基金净值'].map((title) => ({ title }))
const large = writeWorkbook([{ name: '持仓', columns, rows }])

/** Builds a workbook with the given XML as its only sheet. */
const workbookWithSheet = (sheet: Uint8Array) =>
  zipSync({
    ...unzipSync(writeWorkbook([{ name: '持仓', columns, rows: [] }])),
    'xl/worksheets/sheet1.xml': sheet,
  })
const sheetOf = (xml: string) => workbookWithSheet(strToU8(`<worksheet>${xml}`))

test('reads 5,000 funds without blocking other requests, and refuses a broken file', async () => {
  openBackend()
  onTestFinished(closeBackend)
  await signIn()
  const parse = (content: Uint8Array) => {
    const file_base64 = Buffer.from(content).toString('base64')
    return send('POST', '/imports/e_account/parse-base64', { file_base64, file_name: '持仓.xlsx' })
  }
  const answered: string[] = []
  const [{ response }] = await Promise.all([
    parse(large).finally(() => answered.push('file')),
    ask('GET', '/portfolios/').then(() => answered.push('portfolios')),
  ])
  expect(answered).toEqual(['portfolios', 'file'])
  const { summary, items } = response as { summary: object; items: { shares: number }[] }
  expect(summary).toMatchObject({ total: 5000, auto_created: 5000, failed: 0 })
  expect(items.map(({ shares }) => shares)).toEqual(rows.map(([, , shares]) => shares))

  expect(await parse(large.subarray(0, large.length / 2))).toEqual({
    status: 422,
    response: { detail: '文件无法识别，请使用原始的 .xlsx 或 .xls 文件' },
  })
})

test('writes texts where previews on phones expect them, and formats only headings as headings', () => {
  const rows = [['000834'], [null, 5]]
  const content = writeWorkbook([{ name: '持仓', columns: columns.slice(0, 2), rows }])
  const { Sheets, Strings } = read(content, { cellStyles: true }) as WorkBook & { Strings: { t: string }[] }
  expect(Strings.flatMap(({ t }) => t || [])).toEqual(['基金代码', '基金名称', '000834'])
  const cells = Object.entries(Sheets['持仓']!).filter(([place]) => !place.startsWith('!'))
  expect(cells.map(([place, { s }]: [string, CellObject]) => [place, s.patternType])).toEqual([
    ['A1', 'solid'],
    ['B1', 'solid'],
    ['A2', 'none'],
    ['B3', 'none'],
  ])
})

test('reads no more of a malicious file than it declares, or refuses it', async () => {
  const far =
    '<sheetData><row r="2"><c r="A2" t="str"><v>基金</v></c><c r="ZZZZZ2"><v>3</v></c></row></sheetData>'
  const [rowsOfFar] = await readWorkbook(sheetOf(far))
  expect(rowsOfFar!.map((row) => row.filter(Boolean))).toEqual([[], ['基金']])
  const unclosed = `<sheetData>${'<row r="1"><c r="A1"><v>1</v>'.repeat(50_000)}`
  expect(await readWorkbook(sheetOf(unclosed))).toEqual([[]])
  const merges = '<mergeCell ref="A1:XFD1048576"/>'.repeat(1000)
  const merged = `<sheetData><row r="1"><c r="A1" t="str"><v>x</v></c></row></sheetData><mergeCells>${merges}</mergeCells>`
  expect((await readWorkbook(sheetOf(merged)))[0]).toHaveLength(1)
  await expect(readWorkbook(workbookWithSheet(new Uint8Array(90_000_000)))).rejects.toThrow('文件内容太多')
  const many = Array.from({ length: 20_001 }, () => ['1'])
  const long = writeWorkbook([{ name: '持仓', columns, rows: many }])
  await expect(readWorkbook(long)).rejects.toThrow('表格超过 20000 行')
})
