const roundSteps = [1, 1.5, 2, 2.5, 3, 4, 5, 10, 15]

/**
 * How far apart the lines of an axis lie, so that they stand on round figures and are four at most. The library lets the
 * axis end at the lines around the data.
 */
export function linesAcross(lowest: number, highest: number) {
  const span = highest - lowest
  if (!(span > 0)) return undefined
  const unit = 10 ** Math.floor(Math.log10(span / 3))
  const spaces = (interval: number) => Math.ceil(highest / interval) - Math.floor(lowest / interval)
  const interval = roundSteps.map((step) => step * unit).find((each) => spaces(each) <= 3)
  return { minInterval: interval, maxInterval: interval }
}
