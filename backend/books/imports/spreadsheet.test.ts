import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readSheet, writeWorkbook } from './spreadsheet'

test('a workbook is read as it was written', () => {
  const rows = [
    ['基金代码', '名称 & <说明>', null],
    ['000834', 'a "b"', 12.5],
  ]
  const read = readSheet(
    writeWorkbook([
      { name: '持仓', rows },
      { name: '其他', rows: [['x']] },
    ]),
  )
  expect(read).toEqual([
    ['基金代码', '名称 & <说明>', ''],
    ['000834', 'a "b"', '12.5'],
  ])
})

test('cells by their places, shared texts in several runs, and gaps', () => {
  const file = zipSync({
    'xl/sharedStrings.xml': strToU8(
      '<sst><si><r><t>基金</t></r><r><t xml:space="preserve">代码 </t></r><rPh><t>x</t></rPh></si></sst>',
    ),
    'xl/worksheets/sheet1.xml': strToU8(
      '<worksheet><sheetData><row r="1"><c r="A1" t="s"><v>0</v></c><c r="D1"><v>3</v></c></row></sheetData></worksheet>',
    ),
  })
  expect(readSheet(file)).toEqual([['基金代码', '', '', '3']])
})

test('what is no workbook is told as such', () => {
  expect(() => readSheet(strToU8('基金代码,名称'))).toThrow('文件无法识别')
  expect(() => readSheet(zipSync({ 'a.txt': strToU8('x') }))).toThrow('文件里没有表格')
})
