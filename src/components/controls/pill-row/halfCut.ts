/**
 * The distance between items at which the row's end cuts one in half, so that one sees that more follows;
 * 0 when all fit. Items move apart, never together.
 */
export function halfCutGap(widths: readonly number[], room: number): number {
  let before = 0
  let gap = 0
  for (const [index, width] of widths.entries()) {
    const spare = room - before - width / 2
    if (spare < 0) return gap
    if (index > 0) gap = spare / index
    before += width
  }
  return before <= room ? 0 : gap
}
