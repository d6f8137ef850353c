import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { fail } from '../../context'

/** Unpacked a part of a workbook is no larger than this. */
const largestPart = 60 * 1024 * 1024

const entities: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }
const plain = (text: string) =>
  text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|(\w+));/gi, (whole, hex, decimal, name) => {
    if (hex || decimal) return String.fromCodePoint(Number.parseInt(hex ?? decimal, hex ? 16 : 10))
    return entities[name as string] ?? whole
  })
/** The text of a cell, which may come in several runs; readings of characters are no part of it. */
const textIn = (xml: string) =>
  [...xml.replace(/<rPh\b[\s\S]*?<\/rPh>/g, '').matchAll(/<t\b[^>]*?(?:\/>|>([\s\S]*?)<\/t>)/g)]
    .map(([, text = '']) => plain(text))
    .join('')

/** "AB" is the 28th column. */
const columnOf = (place: string) =>
  [...place.replace(/\d+$/, '')].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1

/** The rows of a workbook's first sheet, as texts. */
export function readSheet(content: Uint8Array): string[][] {
  let parts: Record<string, Uint8Array>
  try {
    parts = unzipSync(content, {
      filter: ({ name, originalSize }) =>
        /^xl\/(sharedStrings|worksheets\/sheet\d+)\.xml$/.test(name) && originalSize <= largestPart,
    })
  } catch {
    return fail(422, '文件无法识别，请使用原始的 .xlsx 文件')
  }
  const [first] = Object.keys(parts)
    .filter((name) => name.includes('/worksheets/'))
    .sort((one, other) => one.length - other.length || one.localeCompare(other))
  if (!first) fail(422, '文件里没有表格')
  const shared = parts['xl/sharedStrings.xml']
  const texts = shared
    ? [...strFromU8(shared).matchAll(/<si\b[^>]*?(?:\/>|>([\s\S]*?)<\/si>)/g)].map(([, xml = '']) =>
        textIn(xml),
      )
    : []
  return [...strFromU8(parts[first]!).matchAll(/<row\b[^>]*>([\s\S]*?)<\/row>/g)].map(([, row = '']) => {
    const cells: string[] = []
    for (const [, about = '', xml = ''] of row.matchAll(/<c\b([^>]*?)(?:\/>|>([\s\S]*?)<\/c>)/g)) {
      const place = /\br="([A-Z]+)\d+"/.exec(about)?.[1]
      const value = /<v\b[^>]*>([\s\S]*?)<\/v>/.exec(xml)?.[1] ?? ''
      const isShared = /\bt="s"/.test(about)
      cells[place ? columnOf(place) : cells.length] = isShared
        ? (texts[Number(value)] ?? '')
        : xml.includes('<is')
          ? textIn(xml)
          : plain(value)
    }
    return Array.from(cells, (cell = '') => cell.trim())
  })
}

export interface Sheet {
  name: string
  rows: (string | number | null)[][]
}

const escaped = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    // Control characters are no part of a sheet.
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g, '')

function cellXml(value: string | number | null): string {
  if (value === null || value === '') return '<c/>'
  if (typeof value === 'number') return `<c><v>${value}</v></c>`
  return `<c t="inlineStr"><is><t xml:space="preserve">${escaped(value)}</t></is></c>`
}

const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
const schemas = 'http://schemas.openxmlformats.org'
const main = `${schemas}/spreadsheetml/2006/main`
const relations = `${schemas}/officeDocument/2006/relationships`
const types = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/** A workbook that every spreadsheet program opens. */
export function writeWorkbook(sheets: Sheet[]): Uint8Array {
  const each = (line: (number: number, sheet: Sheet) => string) =>
    sheets.map((sheet, index) => line(index + 1, sheet)).join('')
  const files: Record<string, string> = {
    '[Content_Types].xml': `<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${types}.sheet.main+xml"/>${each((number) => `<Override PartName="/xl/worksheets/sheet${number}.xml" ContentType="${types}.worksheet+xml"/>`)}</Types>`,
    '_rels/.rels': `<Relationships xmlns="${schemas}/package/2006/relationships"><Relationship Id="rId1" Type="${relations}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${main}" xmlns:r="${relations}"><sheets>${each((number, { name }) => `<sheet name="${escaped(name)}" sheetId="${number}" r:id="rId${number}"/>`)}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="${schemas}/package/2006/relationships">${each((number) => `<Relationship Id="rId${number}" Type="${relations}/worksheet" Target="worksheets/sheet${number}.xml"/>`)}</Relationships>`,
  }
  for (const [index, { rows }] of sheets.entries()) {
    const lines = rows.map((row) => `<row>${row.map(cellXml).join('')}</row>`).join('')
    files[`xl/worksheets/sheet${index + 1}.xml`] =
      `<worksheet xmlns="${main}"><sheetData>${lines}</sheetData></worksheet>`
  }
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(head + xml)])))
}
