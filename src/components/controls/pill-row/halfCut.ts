/**
 * Returns a gap between items, so that the end of the row cuts an item in half, as a hint that the row scrolls.
 * Returns 0 if all items fit.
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
