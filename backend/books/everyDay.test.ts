import { expect, test } from 'vitest'
import { shiftDays } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import { exchangeRate } from '../market/currencies'
import { findInstrument, type Instrument } from '../market/instruments'
import { latestQuote, priceOn } from '../market/prices'
import type { Entry } from '../schema/trades'
import { newHolding } from './holding'
import { holdingDays } from './holdingDays'

const today = '2026-06-30'
const profitBefore = 120

interface Move {
  entry: Entry
  /** How a transaction changes the quantity and the money in the holding. */
  units: number
  money: number
}

/** Random transactions on any day, weekends included, at prices that differ from the closing price. */
function randomMoves(instrument: Instrument, seed: number): Move[] {
  let state = seed
  const randomBetween = (from: number, to: number) => {
    state = (state * 48271) % 2147483647
    return from + Math.floor((state / 2147483647) * (to - from + 1))
  }
  const fee = 5
  const moves: Move[] = []
  let held = 0
  let date = shiftDays('2024-05-01', randomBetween(0, 30))
  const createMove = (units: number, amount: number, fields: Partial<Entry>): Move => {
    const own = round(amount, 2)
    const rate = exchangeRate(instrument.currency, date)
    const entry = {
      id: '',
      asset_id: '',
      portfolio_id: '',
      date,
      type: 'buy' as const,
      quantity: Math.abs(units),
    }
    return { entry: { ...entry, original_amount: own, amount: own * rate, ...fields }, units, money: own }
  }
  while (date <= latestQuote(instrument, today).date) {
    const price = round(priceOn(instrument, date) * (1 + randomBetween(-30, 30) / 1000), 3)
    const buy = () => {
      const bought = randomBetween(1, 400)
      const made = createMove(bought, bought * price + fee, { original_fee: fee })
      return { ...made, money: -made.money }
    }
    const sell = () => {
      const sold = randomBetween(1, held)
      return createMove(-sold, sold * price, { type: 'sell' })
    }
    const payDividend = () => createMove(0, 30, { type: 'dividend', sub_type: 'cash' })
    const reinvest = () => ({
      ...createMove(7, 7 * price, { type: 'dividend', sub_type: 'reinvest' }),
      money: 0,
    })
    const next = held ? [buy, buy, sell, sell, payDividend, reinvest][randomBetween(0, 5)]!() : buy()
    held += next.units
    moves.push(next)
    date = shiftDays(date, randomBetween(0, 30))
  }
  return moves
}

/** Replaces the first purchase with an opening position that already has a profit. */
function startWithBaseline(instrument: Instrument, [first, ...later]: Move[]): Move[] {
  const { entry, units } = first!
  const stated = { sub_type: 'initial', original_cost_price: 1, cumulative_pnl_original: profitBefore }
  const worth = units * priceOn(instrument, entry.date)
  return [{ entry: { ...entry, type: 'calibration', ...stated }, units, money: -worth }, ...later]
}

test.each(['a-980101-otc', 'a-609101', 'hk-09801', 'us-lksp'])(
  'on each day, the profit of %s is the value in the evening plus money received minus money paid and the previous value',
  (id) => {
    const instrument = findInstrument(id)!
    const named = { id: '', portfolio_id: '', name: '', create_time: '' }
    const terms = { system_asset_id: id, original_currency: instrument.currency }
    const holding = { ...newHolding, ...named, ...terms }
    for (let seed = 1; seed <= 30; seed++) {
      const isEntered = seed % 2 > 0
      const traded = randomMoves(instrument, seed)
      const moves = isEntered ? startWithBaseline(instrument, traded) : traded
      const entries = moves.map(({ entry }) => entry)
      const days = holdingDays(holding, entries, today)
      expect(days.length).toBeGreaterThan(400)
      let next = 0
      let held = 0
      let before = 0
      let total = 0
      const wrong = [...days].flatMap((day) => {
        let expected = -before
        for (; next < moves.length && moves[next]!.entry.date <= day.date; next++) {
          held += moves[next]!.units
          expected += moves[next]!.money
        }
        before = held * priceOn(instrument, day.date)
        expected += before
        const brought = day.daily?.own ?? 0
        total = round(total + brought, 2)
        // The profit of the opening position belongs to no day.
        const all = round(total + (isEntered ? profitBefore : 0), 2)
        const isRight = Math.abs(brought - expected) < 0.011 && all === day.cumulative?.own
        return isRight ? [] : [{ seed, ...day, expected, all }]
      })
      expect(wrong.slice(0, 3)).toEqual([])
    }
  },
)
