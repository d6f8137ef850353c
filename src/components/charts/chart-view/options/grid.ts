const roundSteps = [1, 1.5, 2, 2.5, 3, 4, 5, 10]

/** An axis whose lines lie on round figures, close around the data, and are four at most. */
export function gridAround(lowest: number, highest: number) {
  const span = highest - lowest
  if (!(span > 0)) return undefined
  const unit = 10 ** Math.floor(Math.log10(span / 3))
  for (const round of roundSteps) {
    const interval = round * unit
    const from = Math.floor(lowest / interval)
    const to = Math.ceil(highest / interval)
    if (to - from <= 3) return { min: from * interval, max: to * interval, interval }
  }
  return undefined
}
