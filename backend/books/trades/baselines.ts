import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import type { Book } from '../book'
import { inOrder, isBaseline, isOpeningBaseline, isReached } from '../entryEffects'
import { valueHolding } from '../valuation'

/**
 * Places added trades before a baseline of the same day if its quantity already includes them, e.g. if the user imports
 * a statement after adding the holding, and the others after it. All stay marked, as older trades that are imported
 * later may change which ones it includes. Trades without this mark always come after it. `added` must be sorted, oldest
 * first. Returns the entries to store: recorded ones that are moved, then the added ones.
 */
export function bookBeforeBaselines(book: Book, holding: Holding, added: Entry[]): Entry[] {
  const [oldest] = added
  if (!oldest || !holding.system_asset_id) return added
  const recorded = book.entries(holding.id)
  // The added trades can't change what an earlier baseline includes.
  const baselines = recorded.filter(
    (entry) => isBaseline(entry) && entry.create_time && entry.date >= oldest.date,
  )
  const days = new Set(baselines.map(({ date }) => date))
  const marked = added.map((entry) =>
    days.has(entry.date) ? { ...entry, may_be_in_opening: true as const } : entry,
  )
  const unchanged = new Set(recorded)
  return baselines
    .reduce((all, baseline) => bookBefore(holding, baseline, all), [...recorded, ...marked])
    .filter((entry) => !unchanged.has(entry))
}

/**
 * Compares the stated quantity with those after none, one, two ... of the day's trades. The trades that lead to the
 * nearest one are placed before the baseline.
 */
function bookBefore(holding: Holding, baseline: Entry, entries: Entry[]): Entry[] {
  const { date, quantity: stated } = baseline
  const isBefore = (entry: Entry) => inOrder(entry, baseline) < 0
  const timeAfter = (milliseconds: number) =>
    new Date(Date.parse(baseline.create_time!) + milliseconds).toISOString()
  const justBefore = timeAfter(-1)
  // Without those that the user had imported before stating the quantity.
  const ofDay = entries
    .filter((entry) => entry.may_be_in_opening && entry.date === date && !entry.is_simple)
    .filter((entry) => entry.create_time! >= justBefore)
    .sort(inOrder)
  if (!ofDay.length || stated === null || stated === undefined) return entries
  const movable = new Set(ofDay)
  const earlier = entries.filter((entry) => isBefore(entry) && !movable.has(entry)).sort(inOrder)
  const { steps } = valueHolding(holding, [...earlier, ...ofDay], date)
  const held = [valueHolding(holding, earlier, date), ...steps.slice(-ofDay.length)]
  const gaps = held.map(({ quantity }) => Math.abs(quantity - stated))
  const nearest = gaps.indexOf(Math.min(...gaps))
  const isExplained = isReached(stated, held[nearest]!.quantity)
  // Users correct a quantity because a trade is missing, so a corrected one needn't be reached.
  const included = new Set(isExplained || !isOpeningBaseline(baseline) ? ofDay.slice(0, nearest) : [])
  return entries.map((entry) => {
    if (!movable.has(entry) || included.has(entry) === isBefore(entry)) return entry
    if (included.has(entry)) return { ...entry, create_time: justBefore }
    return isExplained ? { ...entry, create_time: timeAfter(1) } : entry
  })
}
