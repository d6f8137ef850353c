/** A row of the result table. `bare` is the time of the same work without the app, in the same run. */
export interface Row {
  what: string
  app: number
  bare?: number
  unit: 'ms' | 'kB'
  /** The maximum in milliseconds. */
  budget?: number
  /** The maximum as a multiple of `bare`. */
  times?: number
}

/** Half of the runs were quicker. */
export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}

const isWithinBudget = ({ app, bare = Infinity, budget = Infinity, times = Infinity }: Row) =>
  app <= budget && app / bare <= times

export function printTable(rows: Row[]): boolean {
  const text = (value: number | undefined, unit: string) =>
    value === undefined ? '' : `${value.toFixed(value < 10 ? 1 : 0)} ${unit}`
  console.table(
    rows.map((row) => {
      const { what, app, bare, unit, budget, times } = row
      return {
        what,
        app: text(app, unit),
        bare: text(bare, unit),
        ratio: bare ? (app / bare).toFixed(1) : '',
        'at most': times ? `${times} × bare` : text(budget, unit),
        kept: budget || times ? (isWithinBudget(row) ? 'yes' : 'NO') : '',
      }
    }),
  )
  return rows.every(isWithinBudget)
}
