import { shallowRef } from 'vue'
import { statusOf } from '@/platform/http'
import { ledger } from './ground'
import { getTodayString, serviceDayAt } from './serviceDay'
import { removeCopies } from './swrCache'

/**
 * What the backend has answered, each answer under its whole question. Pages look here through `useAnswer`; every
 * write tells from here which answers it made old.
 */
export interface KeptAnswer<Answer = unknown> {
  readonly question: string
  /** Of the endpoint; it decides which writes make the answer old. */
  readonly path: string
  readonly answer: { value: Answer | undefined }
  readonly failure: { value: unknown }
  readonly isAsking: { value: boolean }
  /** Grows when a write made the answer old: who shows it asks again. */
  readonly outdated: { value: number }
  /** When the answer was asked for, in ms since the epoch; 0 when it must be asked anew. */
  askedAt: number
  /** When it came, and on which of the service's days. */
  answeredAt: number
  day: string
  flight?: Flight<Answer>
  /** Each component that looks at it, by what tells whether the answer is on screen there. */
  readonly users: Set<() => boolean>
}

interface Flight<Answer> {
  startedAt: number
  /** Changes made meanwhile, which the answer on its way doesn't know. */
  edits: ((answer: Answer) => Answer)[]
  done: Promise<void>
}

const mostKept = 200
const kept = new Map<string, KeptAnswer>()

/** Each user has answers of their own. */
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

/** What was asked for doesn't exist, or not any more. */
export const isGone = (failure: unknown) => statusOf(failure) === 404

/** Asks once for all who wait. An answer that a write has overtaken is dropped, and so is its failure. */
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
        // What was deleted elsewhere is no figure to keep on screen, unlike one that couldn't be read.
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

/** For who knows the answer without asking. */
export function putAnswer<Answer>(entry: KeptAnswer<Answer>, answer: Answer | undefined, at = Date.now()) {
  entry.answer.value = answer
  entry.askedAt = entry.answeredAt = at
  entry.day = serviceDayAt(at)
}

/** For who waits for the answer itself: one that a write has overtaken is asked for once more. */
export async function settleAnswer<Answer>(entry: KeptAnswer<Answer>, ask: () => Promise<Answer>) {
  let writes: number
  do {
    writes = entry.outdated.value
    await askFor(entry, ask)
  } while (writes !== entry.outdated.value)
}

type Times = Pick<KeptAnswer, 'askedAt' | 'day'>

/** What came yesterday is old at any age, and so is what a clock that was set back takes for tomorrow's. */
export function isFresh({ askedAt, day }: Times, freshFor: number): boolean {
  const age = Date.now() - askedAt
  return age >= 0 && age < freshFor && day === getTodayString()
}

/**
 * A write has made it old, and it stands only on pages that lie below. In the settings stands already what was chosen.
 */
export function isOutlived({ path, askedAt, outdated, users }: Omit<KeptAnswer, 'flight'>): boolean {
  const isOld = !askedAt && outdated.value > 0 && areaOf(path) !== 'settings'
  return isOld && users.size > 0 && ![...users].some((isSeen) => isSeen())
}

export function changeAnswer<Answer>(entry: KeptAnswer<Answer>, edit: (answer: Answer) => Answer): void {
  entry.flight?.edits.push(edit)
  if (entry.answer.value !== undefined) entry.answer.value = edit(entry.answer.value)
}

/** Neither what is known of it nor what is on its way holds any more. */
function overtake(entry: KeptAnswer): void {
  entry.askedAt = 0
  entry.flight = undefined
  entry.isAsking.value = false
}

/** Nothing of a former user is found any more. */
export function forgetAnswers(): void {
  kept.forEach(overtake)
  kept.clear()
}

/** Of a page that lay below the sign-in page while its own user came back. */
export function readmitAnswer<Answer>(entry: KeptAnswer<Answer>): void {
  if (!kept.has(entry.question)) kept.set(entry.question, entry as KeptAnswer)
}

/** All answers are asked for anew when somebody looks at them again. */
export function expireAnswers(): void {
  for (const entry of kept.values()) if (!entry.flight) entry.askedAt = 0
}

/**
 * After a write to `path`: answers that it may have changed are old from now on, also those on their way. Nobody asks
 * for the record that was deleted; its page is about to close.
 */
export function announceWrite(path: string, body?: unknown, deletedId?: unknown): void {
  for (const entry of kept.values()) {
    if (!makesOld(path, body, entry.path)) continue
    overtake(entry)
    const isDeleted = typeof deletedId === 'string' && entry.question.includes(JSON.stringify(deletedId))
    if (!isDeleted) entry.outdated.value += 1
  }
  removeCopies((answered) => makesOld(path, body, answered))
  // A setting leaves open what others have written in the books meanwhile.
  if (makesOld(path, body, '/')) ledger.known = ledger.state
}

/** What an index has cost is told under two names. */
const areaOf = (path: string) => path.split('/')[1]?.replace('index-cost', 'index-analysis') ?? ''

/** What has nothing to do with the user's books, neither as a question nor as a write. */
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
/** How things should be changes nothing of how they are. */
const changesNoBooks = [...besideTheBooks, 'auth', 'otp', 'rebalance', 'goal-accounts', 'index-analysis']
/** What is known of listed instruments, whoever holds them, and whether their quotes are offered. */
const ofTheMarket = /^\/(assets\/(system|market-prices)|daily-quote\/entry)\b/

/** The settings by which the backend reckons, with the answers that each one changes. */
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
/** How cards look and in which order they lie is no figure. */
const isMereLook = (body: unknown) =>
  Object.keys(Object(body)).every((name) => ['asset_card_view', 'asset_sort'].includes(name))

/** Whether a write to one path may have changed what another one answers. */
export function makesOld(write: string, body: unknown, answer: string): boolean {
  const writes = areaOf(write)
  const asks = areaOf(answer)
  if (write === displayPath && isMereLook(body)) return answer === displayPath
  if (ofTheMarket.test(answer)) return false
  // Another account's books may have come along.
  if (write.startsWith('/auth/bind/')) return true
  if (writes === asks) return true
  // What operators publish, their own phones are offered too.
  if (writes === 'admin' && asks === 'versions') return true
  if (besideTheBooks.includes(asks)) return false
  if (writes !== 'settings') return !changesNoBooks.includes(writes)
  const { key, settings } = (body ?? {}) as { key?: string; settings?: object }
  const changed = [...(key ? [key] : []), ...Object.keys(settings ?? {})]
  return changed.some((each) => settingReach[each] && answer.startsWith(settingReach[each]))
}
