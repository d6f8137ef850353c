import { utils } from '@e965/xlsx'
import { strToU8, zipSync } from 'fflate'
import { toDay } from '../../src/api/days'

/** The type of a column. Default: text. */
export type ColumnKind = 'text' | 'date' | 'money' | 'number'

export interface Sheet {
  name: string
  columns: { title: string; kind?: ColumnKind }[]
  /** Dates have the form 2026-03-02. */
  rows: (string | number | null | undefined)[][]
}

const escaped = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    // Control characters are invalid in XML.
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')

/** In the order of the formats in `styles`. The first one also applies to cells without a format. */
type Kind = ColumnKind | 'heading'
const kinds: Kind[] = ['text', 'date', 'money', 'number', 'heading']
const styles = `<numFmts count="3"><numFmt numFmtId="164" formatCode="yyyy-mm-dd"/><numFmt numFmtId="165" formatCode="#,##0.00"/><numFmt numFmtId="166" formatCode="#,##0.00##"/></numFmts><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FFEEF2F6"/></patternFill></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="5">${[0, 164, 165, 166].map((format) => `<xf xfId="0" numFmtId="${format}" applyNumberFormat="1"/>`).join('')}<xf xfId="0" fontId="1" fillId="2" applyFont="1" applyFill="1"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>`

/** Spreadsheets count dates in days since 1899-12-30. */
const dayNumber = (date: string) => toDay(date) + 25_569

/**
 * The shared strings of the workbook; cells refer to them by index. Previews on phones don't show texts that are
 * stored in the cells themselves.
 */
function collectTexts() {
  const indexes = new Map<string, number>()
  return {
    indexOf(text: string): number {
      if (!indexes.has(text)) indexes.set(text, indexes.size)
      return indexes.get(text)!
    },
    xml: () =>
      `<sst xmlns="${main}">${[...indexes.keys()].map((text) => `<si><t xml:space="preserve">${escaped(text)}</t></si>`).join('')}</sst>`,
  }
}
type Texts = ReturnType<typeof collectTexts>
type Value = Sheet['rows'][number][number]

function cellXml(value: Value, kind: Kind, place: string, texts: Texts): string {
  if (value === null || value === undefined || value === '') return ''
  const cell = `<c r="${place}" s="${kinds.indexOf(kind)}"`
  if (typeof value === 'number') return `${cell}><v>${value}</v></c>`
  const day = kind === 'date' ? dayNumber(value) : NaN
  return day >= 0 ? `${cell}><v>${day}</v></c>` : `${cell} t="s"><v>${texts.indexOf(value)}</v></c>`
}

const rowXml = (values: Value[], number: number, kindsOfCells: Kind[], texts: Texts) =>
  `<row r="${number}">${kindsOfCells.map((kind, index) => cellXml(values[index], kind, utils.encode_cell({ r: number - 1, c: index }), texts)).join('')}</row>`

/** The width of a cell in digits. A Chinese character is twice as wide. */
function widthOf(value: string | number): number {
  // Including thousands separators and decimals.
  if (typeof value === 'number') return Math.log10(Math.abs(value) + 1) * 1.34 + 6
  let width = value.length
  for (let index = 0; index < value.length; index++) if (value.charCodeAt(index) > 0xff) width += 1
  return width
}
const minWidth = 8
const maxWidth = 48

function columnWidth({ columns, rows }: Sheet, index: number): number {
  const width = rows.reduce(
    (most, row) => Math.max(most, widthOf(row[index] ?? '')),
    widthOf(columns[index]!.title),
  )
  return Math.min(maxWidth, Math.max(minWidth, Math.ceil(width) + 2))
}

function sheetXml(sheet: Sheet, texts: Texts): string {
  const { columns, rows } = sheet
  const widths = columns.map(
    (_, index) =>
      `<col min="${index + 1}" max="${index + 1}" width="${columnWidth(sheet, index)}" customWidth="1"/>`,
  )
  const titles = columns.map(({ title }) => title)
  const kindsOfCells = columns.map(({ kind = 'text' }) => kind)
  const headings = rowXml(titles, 1, Array<Kind>(columns.length).fill('heading'), texts)
  const lines = rows.map((row, index) => rowXml(row, index + 2, kindsOfCells, texts))
  const view =
    '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><sheetFormatPr defaultRowHeight="15"/>'
  return `<worksheet xmlns="${main}">${view}<cols>${widths.join('')}</cols><sheetData>${headings}${lines.join('')}</sheetData></worksheet>`
}

const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
const schemas = 'http://schemas.openxmlformats.org'
const main = `${schemas}/spreadsheetml/2006/main`
const relations = `${schemas}/officeDocument/2006/relationships`
const types = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/** Creates an .xlsx file with frozen headings and suitable column widths. */
export function writeWorkbook(sheets: Sheet[]): Uint8Array {
  const forEachSheet = (line: (number: number, sheet: Sheet) => string) =>
    sheets.map((sheet, index) => line(index + 1, sheet)).join('')
  const files: Record<string, string> = {
    '[Content_Types].xml': `<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${types}.sheet.main+xml"/><Override PartName="/xl/styles.xml" ContentType="${types}.styles+xml"/><Override PartName="/xl/sharedStrings.xml" ContentType="${types}.sharedStrings+xml"/>${forEachSheet((number) => `<Override PartName="/xl/worksheets/sheet${number}.xml" ContentType="${types}.worksheet+xml"/>`)}</Types>`,
    '_rels/.rels': `<Relationships xmlns="${schemas}/package/2006/relationships"><Relationship Id="rId1" Type="${relations}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${main}" xmlns:r="${relations}"><sheets>${forEachSheet((number, { name }) => `<sheet name="${escaped(name)}" sheetId="${number}" r:id="rId${number}"/>`)}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="${schemas}/package/2006/relationships">${forEachSheet((number) => `<Relationship Id="rId${number}" Type="${relations}/worksheet" Target="worksheets/sheet${number}.xml"/>`)}<Relationship Id="rIdStyles" Type="${relations}/styles" Target="styles.xml"/><Relationship Id="rIdTexts" Type="${relations}/sharedStrings" Target="sharedStrings.xml"/></Relationships>`,
    'xl/styles.xml': `<styleSheet xmlns="${main}">${styles}</styleSheet>`,
  }
  const texts = collectTexts()
  for (const [index, sheet] of sheets.entries()) {
    files[`xl/worksheets/sheet${index + 1}.xml`] = sheetXml(sheet, texts)
  }
  files['xl/sharedStrings.xml'] = texts.xml()
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(head + xml)])))
}
