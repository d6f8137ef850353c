import type { Journey } from './support'

/** Draws a screenshot of another app's list, one string per cell. */
export async function drawList({ page }: Journey, rows: string[][]): Promise<Buffer> {
  const lines = rows.map(
    (row) => `<tr>${row.map((cell) => `<td style="padding: 10px 6px">${cell}</td>`).join('')}</tr>`,
  )
  const list = await page.context().newPage()
  await list.setContent(
    `<meta name="viewport" content="width=device-width">
    <table style="font: 15px sans-serif; white-space: nowrap">${lines.join('')}</table>`,
  )
  const picture = await list.screenshot()
  await list.close()
  return picture
}
