import { expect, test } from 'vitest'
import { shiftDays } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import { openTestAccount } from '../accounts/testAccount'
import type { Entry } from '../schema/trades'
import { alignHolding } from './assets/alignment'
import { createHolding } from './assets/creation'
import { changeEntry, removeEntry } from './trades/editing'
import { readEntry } from './trades/readEntry'
import { recordEntry } from './trades/recording'

/** Calculates a holding like a person with a sheet of paper: units, average cost, and the money paid in and out. */
function calculateByHand(entries: Entry[]) {
  let units = 0
  let cost = 0
  let invested = 0
  let missing = 0
  for (const entry of entries.toSorted((one, other) =>
    one.date < other.date ? -1 : Number(one.date > other.date),
  )) {
    const quantity = entry.quantity ?? 0
    const amount = entry.original_amount ?? 0
    const fee = entry.original_fee ?? 0
    if (entry.type === 'calibration') {
      // A corrected quantity is no profit. Added units have the average cost.
      invested += (quantity - units) * entry.original_price!
      cost = entry.original_cost_price ? entry.original_cost_price * quantity : (cost / units) * quantity
      units = quantity
      missing = 0
      if (entry.cumulative_pnl_original) invested = amount - entry.cumulative_pnl_original
    } else if (entry.type === 'buy') {
      units += quantity
      cost += amount
      invested += amount
    } else if (entry.type === 'sell') {
      // Units beyond the holding can't be sold and bring nothing, unless a later calibration sets the quantity.
      const sold = Math.min(quantity, units)
      missing += round(quantity - sold, 4)
      cost *= 1 - sold / (units || 1)
      invested -= ((amount - fee) * sold) / quantity
      units = round(units - sold, 4)
    } else if (entry.sub_type === 'reinvest') units += quantity
    else invested -= amount - fee
    if (!units) cost = 0
  }
  return { units, cost, invested, missing }
}

/** A seeded random generator, so that each run has the same histories. */
function seededRandom(seed: number) {
  let state = seed
  return (sides: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648
    return Math.floor((state / 2_147_483_648) * sides)
  }
}

test.each(['a-609101', 'a-980101-otc', 'us-lksp', 'hk-09812'])(
  'after any transactions, changes and deletions, %s has the quantity, cost and profit of a calculation by hand',
  (system_asset_id) => {
    for (let seed = 1; seed <= 12; seed++) {
      let today = '2025-09-01'
      const account = openTestAccount(() => today)
      const { book } = account
      const { id: asset_id } = createHolding(account, { portfolio_id: 'p', system_asset_id, quantity: 0 })
      const roll = seededRandom(seed)
      const day = () => shiftDays(today, -roll(400))
      const figures = () => ({
        quantity: 10 * (1 + roll(50)),
        original_amount: 100 * (1 + roll(90)),
        original_fee: roll(5),
      })
      const kinds = [
        () => ({ type: 'buy', ...figures() }),
        () => ({ type: 'buy', ...figures() }),
        () => ({ type: 'sell', ...figures() }),
        () => ({ type: 'dividend', sub_type: 'cash', original_amount: 1 + roll(200), dividend_id: '' }),
        () => ({
          type: 'dividend',
          sub_type: 'reinvest',
          quantity: 1 + roll(20),
          original_amount: 10,
          dividend_id: '',
        }),
      ]
      for (let step = 0; step < 30; step++) {
        today = shiftDays(today, roll(20))
        const entries = book.entries(asset_id)
        const some = entries[roll(entries.length || 1)]
        const isValid = (list: Entry[]) => !calculateByHand(list).missing
        const others = entries.filter((entry) => entry !== some)
        if (some && roll(6) === 0) {
          if (isValid(others)) removeEntry(account, some.id)
        } else if (calculateByHand(entries).units && roll(8) === 0) {
          alignHolding(account, book.holding(asset_id)!, {
            quantity: 1 + roll(900),
            ...(roll(2) && { original_cost_price: 1 + roll(30) }),
            ...(roll(2) && { cumulative_pnl_original: 1 + roll(5000) }),
          })
        } else if (some && some.type !== 'calibration' && roll(6) === 0) {
          const date = day()
          if (isValid([...others, { ...some, date }])) changeEntry(account, some.id, { date })
        } else {
          const draft = readEntry(account, { asset_id, date: day(), ...kinds[roll(kinds.length)]!() })
          if (isValid([...entries, draft])) recordEntry(account, draft, {})
          else expect(() => account.transaction(() => recordEntry(account, draft, {}))).toThrow('卖出')
        }

        const paper = calculateByHand(book.entries(asset_id))
        const told = book.valuation(book.holding(asset_id)!)
        const where = `${system_asset_id}, history ${seed}, step ${step}`
        expect(told.quantity, where).toBeCloseTo(paper.units, 3)
        if (told.cost) expect(told.cost.own, where).toBeCloseTo(paper.cost, 1)
        else expect(paper.units && told.costStatus, where).toBeFalsy()
        if (told.steps.length)
          expect(told.cumulative?.own, where).toBeCloseTo(told.value.own - paper.invested, 1)
      }
    }
  },
)
