const roundSteps = [1, 1.5, 2, 2.5, 3, 4, 5, 10, 15]

/** Settings for at most four grid lines at round values. The library then ends the axis at the outermost lines. */
export function gridLines(lowest: number, highest: number) {
  const span = highest - lowest
  if (!(span > 0)) return undefined
  const unit = 10 ** Math.floor(Math.log10(span / 3))
  const countSteps = (interval: number) => Math.ceil(highest / interval) - Math.floor(lowest / interval)
  const interval = roundSteps.map((step) => step * unit).find((each) => countSteps(each) <= 3)
  return { minInterval: interval, maxInterval: interval }
}
