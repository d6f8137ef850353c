const mark = /\[修正后资产:([\d.]+)\]\s*/

/** The new total of a custom asset travels in the remark of its correction, before what the user remarked. */
export function readCorrection(remark: string | null = ''): { total?: number; note: string } {
  const text = remark ?? ''
  const total = Number(mark.exec(text)?.[1])
  return Number.isNaN(total) ? { note: text } : { total, note: text.replace(mark, '') }
}

export const writeCorrection = (total: number, note = '') => `[修正后资产:${total}] ${note}`.trim()
