/** One line of the speed table; `bare` is the same work without the app, measured in the same run. */
export interface Row {
  what: string
  app: number
  bare?: number
  unit: 'ms' | 'kB'
  /** What the figure may be at most. */
  budget?: number
}

/** Half of the runs were quicker. */
export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}

export function printTable(rows: Row[]): boolean {
  const text = (value: number | undefined, unit: string) =>
    value === undefined ? '' : `${value.toFixed(value < 10 ? 1 : 0)} ${unit}`
  console.table(
    rows.map(({ what, app, bare, unit, budget }) => ({
      what,
      app: text(app, unit),
      bare: text(bare, unit),
      budget: text(budget, unit),
      kept: budget === undefined ? '' : app <= budget ? 'yes' : 'NO',
    })),
  )
  return rows.every(({ app, budget }) => budget === undefined || app <= budget)
}
