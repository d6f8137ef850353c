import { expect, test } from 'vitest'
import { toDate, toDay } from '../../src/api/days'
import { openAccounts } from '../accounts/openAccounts'
import { findInstrument } from '../market/instruments'
import { latestQuote } from '../market/prices'
import { fillSampleHousehold } from '../sample/sample'
import { openStore } from '../storage/store'
import { valueHolding } from './valuation'

test("a holding's history shows what its card showed on each day", () => {
  const today = '2026-12-22'
  const now = new Date(`${today}T10:00:00+08:00`)
  const store = openStore(':memory:')
  const account = openAccounts(store, { now: () => now, today: () => today })('someone')
  fillSampleHousehold(account)
  const { book } = account
  let traded = 0
  for (const holding of book.holdings()) {
    const instrument = findInstrument(holding.system_asset_id)
    const days = [...book.days(holding)]
    if (!instrument) expect(days).toEqual([])
    const wrong = days.slice(-250).flatMap((day) => {
      const { date, quantity, value, daily, position, cumulative } = day
      let shownOn = date
      while (latestQuote(instrument!, shownOn).date < date) shownOn = toDate(toDay(shownOn) + 1)
      const known = book.entries(holding.id).filter((entry) => entry.date <= date)
      if (known.at(-1)!.date === date) traded++
      const card = valueHolding(holding, known, shownOn)
      const shown = [card.quantity, card.value.own, card.daily, card.position?.own, card.cumulative?.own]
      const kept = [quantity, value.own, daily, position?.own, cumulative?.own]
      return JSON.stringify(kept) === JSON.stringify(shown) ? [] : [{ date, kept, shown }]
    })
    expect({ name: holding.name, wrong }).toEqual({ name: holding.name, wrong: [] })
  }
  expect(traded).toBeGreaterThan(100)
  store.close()
})
