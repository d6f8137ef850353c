import { oldestFirst } from '../../../src/api/days'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import type { Book } from '../book'
import { isBaseline, isOpeningBaseline, isReached } from '../entryEffects'
import { valueHolding } from '../valuation'

/**
 * A quantity that the user stated may already include trades of the same day, e.g. if a statement is imported
 * afterwards. If all trades lead to about that quantity, those of the day are booked before it. Until then, they are
 * marked, as older trades may be imported later. A trade that was recorded on its own, not in a batch, came afterwards.
 */
export function bookBeforeBaselines(
  book: Book,
  holding: Holding,
  added: Entry[],
  entries = book.entries(holding.id),
): Entry[] {
  if (!holding.system_asset_id) return added
  const baselines = entries.filter((entry) => isBaseline(entry) && entry.create_time)
  return baselines.reduce((before, baseline) => bookBefore(book, holding, baseline, before), added)
}

function bookBefore(book: Book, holding: Holding, baseline: Entry, added: Entry[]): Entry[] {
  const { id, date, quantity: stated } = baseline
  const isLater = (entry: Entry) => entry.date === date && entry.create_time! >= baseline.create_time!
  const recorded = book.entries(holding.id)
  const marked = recorded.filter((entry) => entry.may_be_in_opening && isLater(entry))
  const ofDay = [...marked, ...added.filter(isLater)]
  if (!ofDay.length || stated === null || stated === undefined) return added
  const earlier = [
    ...recorded.slice(
      0,
      recorded.findIndex((entry) => entry.id === id),
    ),
    ...added.filter((entry) => entry.date <= date && !isLater(entry)),
  ]
  const inOrder = oldestFirst((entry: Entry) => `${entry.date} ${entry.create_time}`)
  const heldAfter = (entries: Entry[]) => valueHolding(holding, entries.toSorted(inOrder), date).quantity
  const withDay = heldAfter([...earlier, ...ofDay])
  const withoutDay = heldAfter(earlier)
  const changeOfDay = (change: Partial<Entry>) =>
    added.map((entry) => (isLater(entry) ? { ...entry, ...change } : entry))
  // Users correct a quantity because a trade is missing, so a corrected one needn't be reached.
  const isPossible = !isOpeningBaseline(baseline) || isReached(stated, withDay)
  const isIncluded = isPossible && Math.abs(withDay - stated) < Math.abs(withoutDay - stated)
  if (!isIncluded) return changeOfDay({ may_be_in_opening: true })
  const create_time = new Date(Date.parse(baseline.create_time!) - 1).toISOString()
  book.saveEntries(marked.map((entry) => ({ ...entry, create_time, may_be_in_opening: undefined })))
  return changeOfDay({ create_time, may_be_in_opening: undefined })
}
