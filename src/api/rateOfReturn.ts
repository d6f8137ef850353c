/** The money invested on a day, and what it earned. */
export interface InvestedDay {
  /** The value at the end of the previous day. */
  before: number
  /** `before` plus purchases since. */
  opening: number
  profit: number
}

/**
 * The profit of a period as a fraction of the average invested capital: each day's opening value minus the profit made
 * since the start of the period.
 *
 * If most of the money was invested for only a few days, e.g. until a large sale, this average is so small that the
 * rate would exceed every rise or fall of the holdings. Then the rate refers to the most that was invested, but is at
 * least the return of money that was invested all the time.
 */
export function rateOfReturn(days: InvestedDay[]): number | null {
  let capital = 0
  let most = 0
  let gained = 0
  // What an amount of 1 has become since the start.
  let level = 1
  let lowest = 1
  let highest = 1
  // Its greatest rise and fall between any two days.
  let rise = 0
  let fall = 0
  for (const { before, opening, profit } of days) {
    capital += opening - gained
    // Not `opening`: the purchases may be paid with a sale of the same day.
    most = Math.max(most, before - gained, opening - before - gained)
    gained += profit
    // A remainder worth less than 1 may double by rounding.
    if (opening >= 1) level *= 1 + profit / opening
    lowest = Math.min(lowest, level)
    highest = Math.max(highest, level)
    rise = Math.max(rise, level / lowest - 1)
    fall = Math.min(fall, level / highest - 1)
  }
  const rate = capital > 0 ? gained / (capital / days.length) : null
  if (days.length === 1 || (rate !== null && rate <= rise && rate >= fall)) return rate
  if (most < 1) return null
  return gained > 0 ? Math.max(gained / most, level - 1) : Math.min(gained / most, level - 1)
}
