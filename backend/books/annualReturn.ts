import { toDay } from '../market/calendar'

export interface DatedAmount {
  date: string
  amount: number
}

/**
 * The yearly rate at which all amounts, paid in below zero and taken out above, come to nothing: the
 * money-weighted return, as a fraction. None when there is no such rate or the time is under a year.
 */
export function annualReturn(flows: DatedAmount[]): number | undefined {
  const first = flows[0]
  if (!first) return undefined
  const start = Math.min(...flows.map(({ date }) => toDay(date)))
  const moves = flows.map(({ date, amount }) => ({ years: (toDay(date) - start) / 365, amount }))
  if (Math.max(...moves.map(({ years }) => years)) < 1) return undefined
  if (!moves.some(({ amount }) => amount < 0) || !moves.some(({ amount }) => amount > 0)) return undefined

  const worth = (rate: number) => moves.reduce((sum, move) => sum + move.amount / (1 + rate) ** move.years, 0)
  const low = -0.9999
  let high = 1
  while (worth(high) > 0 && high < 1e4) high = high * 4 + 1
  if (worth(low) <= 0 || worth(high) > 0) return undefined
  return findZero(worth, low, high)
}

/** The value falls as the rate rises: halve the range, and jump along the chord where that is quicker. */
function findZero(worth: (rate: number) => number, low: number, high: number): number {
  let atLow = worth(low)
  let atHigh = worth(high)
  for (let turn = 0; turn < 80 && high - low > 1e-9; turn++) {
    const chord = low + ((high - low) * atLow) / (atLow - atHigh)
    const middle = turn % 2 && chord > low && chord < high ? chord : (low + high) / 2
    const value = worth(middle)
    if (value > 0) {
      low = middle
      atLow = value
    } else {
      high = middle
      atHigh = value
    }
  }
  return (low + high) / 2
}
