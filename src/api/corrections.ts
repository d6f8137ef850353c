const mark = /\[修正后资产:([\d.]+)\]\s*/

/**
 * A correction of a custom asset stores the new total at the start of its remark. Returns the total and the rest of
 * the remark.
 */
export function readCorrection(remark: string | null = ''): { total?: number; note: string } {
  const text = remark ?? ''
  const total = Number(mark.exec(text)?.[1])
  return Number.isNaN(total) ? { note: text } : { total, note: text.replace(mark, '') }
}

export const writeCorrection = (total: number, note = '') => `[修正后资产:${total}] ${note}`.trim()
