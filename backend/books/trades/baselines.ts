import { oldestFirst } from '../../../src/api/days'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import type { Book } from '../book'
import { isBaseline, isOpeningBaseline, isReached } from '../entryEffects'
import { valueHolding } from '../valuation'

/**
 * A quantity that the user stated may already include trades of the same day, e.g. if a statement is imported
 * afterwards. If the trades lead to about that quantity, they are booked before it, and the others of the day after it.
 * Those are marked, as older trades may be imported later. A trade that was recorded on its own, not in a batch, came
 * afterwards. Returns the entries to be stored: formerly marked ones that are moved, then the added ones.
 */
export function bookBeforeBaselines(
  book: Book,
  holding: Holding,
  added: Entry[],
  entries = book.entries(holding.id),
): Entry[] {
  if (!holding.system_asset_id) return added
  const baselines = entries.filter((entry) => isBaseline(entry) && entry.create_time)
  const recorded = book.entries(holding.id)
  return baselines.reduce((changed, baseline) => bookBefore(holding, baseline, recorded, changed), added)
}

const inOrder = oldestFirst(({ date, create_time = '' }: Entry) => `${date} ${create_time}`)

function bookBefore(holding: Holding, baseline: Entry, recorded: Entry[], changed: Entry[]): Entry[] {
  const { date, quantity: stated } = baseline
  const isLater = (entry: Entry) => entry.date === date && entry.create_time! >= baseline.create_time!
  const changedIds = new Set(changed.map(({ id }) => id))
  const unchanged = recorded.filter(({ id }) => !changedIds.has(id))
  const marked = unchanged.filter((entry) => entry.may_be_in_opening && isLater(entry))
  const ofDay = [...marked, ...changed.filter(isLater)].sort(inOrder)
  if (!ofDay.length || stated === null || stated === undefined) return changed
  const earlier = [
    ...unchanged.filter((entry) => inOrder(entry, baseline) < 0),
    ...changed.filter((entry) => entry.date <= date && !isLater(entry)),
  ]
  const valueAfter = (entries: Entry[]) => valueHolding(holding, entries.toSorted(inOrder), date)
  const { steps } = valueAfter([...earlier, ...ofDay])
  const later = steps.slice(-ofDay.filter((entry) => !entry.is_simple).length)
  const held = [valueAfter(earlier).quantity]
  for (const { is_simple } of ofDay) held.push(is_simple ? held.at(-1)! : later.shift()!.quantity)
  const gaps = held.map((quantity) => Math.abs(quantity - stated))
  const nearest = gaps.indexOf(Math.min(...gaps))
  // Users correct a quantity because a trade is missing, so a corrected one needn't be reached.
  const isPossible = !isOpeningBaseline(baseline) || isReached(stated, held[nearest]!)
  const included = new Set(isPossible ? ofDay.slice(0, nearest) : [])
  const create_time = new Date(Date.parse(baseline.create_time!) - 1).toISOString()
  const moved = marked.filter((entry) => included.has(entry))
  return [...moved, ...changed].map((entry) => {
    if (included.has(entry)) return { ...entry, create_time, may_be_in_opening: undefined }
    return isLater(entry) ? { ...entry, may_be_in_opening: true } : entry
  })
}
