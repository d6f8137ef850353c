import { shallowRef } from 'vue'
import { statusOf } from '@/platform/http'
import { ledger } from './ground'
import { getTodayString, serviceDayAt } from './serviceDay'
import { removeCopies } from './swrCache'

/**
 * A cache entry: the answer to one request with its parameters. Components use it through `useAnswer`;
 * `announceWrite` marks it as stale.
 */
export interface KeptAnswer<Answer = unknown> {
  readonly question: string
  /** The endpoint's path; decides which writes make the answer stale. */
  readonly path: string
  readonly answer: { value: Answer | undefined }
  readonly failure: { value: unknown }
  readonly isAsking: { value: boolean }
  /** Incremented when a write makes the answer stale, so that components on screen refetch. */
  readonly outdated: { value: number }
  /** When the answer was requested, in ms since the epoch; 0 if it is stale. */
  askedAt: number
  /** When the response arrived, and the service's date at that time. */
  answeredAt: number
  day: string
  flight?: Flight<Answer>
  /** One function per component that uses the entry; true while the answer is on screen there. */
  readonly users: Set<() => boolean>
}

interface Flight<Answer> {
  startedAt: number
  /** Optimistic updates since the request was sent, to be applied to its response. */
  edits: ((answer: Answer) => Answer)[]
  done: Promise<void>
}

const mostKept = 200
const kept = new Map<string, KeptAnswer>()

/** The cache key. It contains the user, as several may use one device. */
export const questionOf = (owner: string, name: string, asked: object) => JSON.stringify([owner, name, asked])

export function keptAnswer<Answer>(question: string, path: string): KeptAnswer<Answer> {
  const found = kept.get(question) as KeptAnswer<Answer> | undefined
  if (found) return found
  for (const [other, { users, flight }] of kept) {
    if (kept.size < mostKept) break
    if (!users.size && !flight) kept.delete(other)
  }
  const fresh: KeptAnswer<Answer> = {
    question,
    path,
    answer: shallowRef<Answer>(),
    failure: shallowRef(),
    isAsking: shallowRef(false),
    outdated: shallowRef(0),
    askedAt: 0,
    answeredAt: 0,
    day: '',
    users: new Set(),
  }
  kept.set(question, fresh as KeptAnswer)
  return fresh
}

export const isGone = (failure: unknown) => statusOf(failure) === 404

/** Sends one request for all callers. If a write makes the answer stale meanwhile, its result is ignored. */
export function askFor<Answer>(entry: KeptAnswer<Answer>, ask: () => Promise<Answer>): Promise<void> {
  if (entry.flight) return entry.flight.done
  const flight: Flight<Answer> = { startedAt: Date.now(), edits: [], done: Promise.resolve() }
  const isCurrent = () => entry.flight === flight
  entry.flight = flight
  entry.isAsking.value = true
  flight.done = ask()
    .then(
      (answer) => {
        if (!isCurrent()) return
        entry.answer.value = flight.edits.reduce((edited, edit) => edit(edited), answer)
        entry.failure.value = undefined
        entry.askedAt = flight.startedAt
        entry.answeredAt = Date.now()
        entry.day = getTodayString()
      },
      (failure: unknown) => {
        if (!isCurrent()) return
        // Deleted on another device: stop showing it. After any other error, the old answer stays.
        if (isGone(failure)) entry.answer.value = undefined
        entry.failure.value = failure ?? new Error('no reason')
      },
    )
    .finally(() => {
      if (!isCurrent()) return
      entry.flight = undefined
      entry.isAsking.value = false
    })
  return flight.done
}

/** Fills the cache without a request. */
export function putAnswer<Answer>(entry: KeptAnswer<Answer>, answer: Answer | undefined, at = Date.now()) {
  entry.answer.value = answer
  entry.askedAt = entry.answeredAt = at
  entry.day = serviceDayAt(at)
}

/** Like `askFor`, but repeats the request if a write made the answer stale meanwhile. */
export async function settleAnswer<Answer>(entry: KeptAnswer<Answer>, ask: () => Promise<Answer>) {
  let writes: number
  do {
    writes = entry.outdated.value
    await askFor(entry, ask)
  } while (writes !== entry.outdated.value)
}

type Times = Pick<KeptAnswer, 'askedAt' | 'day'>

/** No answer is fresh after midnight, nor if the phone's clock was set back since (a negative age). */
export function isFresh({ askedAt, day }: Times, freshFor: number): boolean {
  const age = Date.now() - askedAt
  return age >= 0 && age < freshFor && day === getTodayString()
}

/**
 * Whether a write made the answer stale, and only pages below the top one still show it. Settings are excluded,
 * as they are updated optimistically.
 */
export function isOutlived({ path, askedAt, outdated, users }: Omit<KeptAnswer, 'flight'>): boolean {
  const isOld = !askedAt && outdated.value > 0 && areaOf(path) !== 'settings'
  return isOld && users.size > 0 && ![...users].some((isSeen) => isSeen())
}

export function changeAnswer<Answer>(entry: KeptAnswer<Answer>, edit: (answer: Answer) => Answer): void {
  entry.flight?.edits.push(edit)
  if (entry.answer.value !== undefined) entry.answer.value = edit(entry.answer.value)
}

/** Marks the answer as stale, and ignores a response in flight. */
function overtake(entry: KeptAnswer): void {
  entry.askedAt = 0
  entry.flight = undefined
  entry.isAsking.value = false
}

/** Clears the cache, e.g. when the user signs out. */
export function forgetAnswers(): void {
  kept.forEach(overtake)
  kept.clear()
}

/** Puts an entry back after `forgetAnswers`: the same user signed in again, and the page is still open. */
export function readmitAnswer<Answer>(entry: KeptAnswer<Answer>): void {
  if (!kept.has(entry.question)) kept.set(entry.question, entry as KeptAnswer)
}

/** Marks all answers as stale: they are requested again when next shown. */
export function expireAnswers(): void {
  for (const entry of kept.values()) if (!entry.flight) entry.askedAt = 0
}

/**
 * After a write to `path`: marks the answers that it may have changed as stale, also those in flight. A deleted
 * record isn't refetched, as its page is about to close.
 */
export function announceWrite(path: string, body?: unknown, deletedId?: unknown): void {
  for (const entry of kept.values()) {
    if (!makesOld(path, body, entry.path)) continue
    overtake(entry)
    const isDeleted = typeof deletedId === 'string' && entry.question.includes(JSON.stringify(deletedId))
    if (!isDeleted) entry.outdated.value += 1
  }
  removeCopies((answered) => makesOld(path, body, answered))
  // All answers about the books will be refetched, and then include what other devices have changed.
  if (makesOld(path, body, '/')) ledger.known = ledger.state
}

/** Both names serve the same data. */
const areaOf = (path: string) => path.split('/')[1]?.replace('index-cost', 'index-analysis') ?? ''

/** Areas that are independent of the user's books, except for the settings in `settingReach`. */
const besideTheBooks = [
  'settings',
  'notifications',
  'feedback',
  'versions',
  'config',
  'utils',
  'exchange-rates',
  'surveys',
  'admin',
]
/** Writes to these areas, such as targets, change no figure in the books. */
const changesNoBooks = [...besideTheBooks, 'auth', 'otp', 'rebalance', 'goal-accounts', 'index-analysis']
/** Market data, which no write affects. */
const ofTheMarket = /^\/(assets\/(system|market-prices)|daily-quote\/entry)\b/

/** Settings that change the backend's calculations, each with the path prefix of the answers it affects. */
const settingReach: Record<string, string> = {
  display_main_currency: '/',
  display_fx_pnl: '/',
  us_asset_display_name_enabled: '/',
  total_trend_trace_history: '/assets/trend',
  asset_goal_amount: '/assets/home-stats',
  asset_goal_currency: '/assets/home-stats',
  asset_goal_type: '/assets/home-stats',
}

const displayPath = '/portfolios/:id/display-settings'
/** Whether only the layout or order of cards changed, which affects no figure. */
const isMereLook = (body: unknown) =>
  Object.keys(Object(body)).every((name) => ['asset_card_view', 'asset_sort'].includes(name))

/** Whether a write to one path may have changed what another one answers. */
export function makesOld(write: string, body: unknown, answer: string): boolean {
  const writes = areaOf(write)
  const asks = areaOf(answer)
  if (write === displayPath && isMereLook(body)) return answer === displayPath
  if (ofTheMarket.test(answer)) return false
  // Binding may merge another account's books into this one.
  if (write.startsWith('/auth/bind/')) return true
  if (writes === asks) return true
  // Operators publish app versions, which `versions` returns.
  if (writes === 'admin' && asks === 'versions') return true
  if (besideTheBooks.includes(asks)) return false
  if (writes !== 'settings') return !changesNoBooks.includes(writes)
  const { key, settings } = (body ?? {}) as { key?: string; settings?: object }
  const changed = [...(key ? [key] : []), ...Object.keys(settings ?? {})]
  return changed.some((each) => settingReach[each] && answer.startsWith(settingReach[each]))
}
