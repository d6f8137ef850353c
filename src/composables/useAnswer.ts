import { computed, onScopeDispose, shallowRef, watch, type ComputedRef, type Ref } from 'vue'
import { showToast } from '@/platform/dialogs'
import { findPage, type PageLife } from '@/platform/pageLife'
import type { AnswerOf, Endpoint, GivenTo } from '@/records/endpoint'
import { useUserStore } from '@/stores/user'
import {
  askFor,
  changeAnswer,
  isFresh,
  isOutlived,
  keptAnswer,
  questionOf,
  readmitAnswer,
  type KeptAnswer,
} from '@/utils/answers'
import { call, quietly, recognise, type CallOptions } from '@/utils/call'
import { getTodayString } from '@/utils/serviceDay'
import { serverReason } from '@/utils/toast'

/**
 * - "idle": there is nothing to ask, such as without a signed-in user
 * - "waiting": nothing to show yet
 * - "ready": `data` is there, however old
 * - "failed": nothing to show, and `problem` says why
 */
export type AnswerState = 'idle' | 'waiting' | 'ready' | 'failed'

/** What is known before the backend has answered, as by `lastAnswer`. */
interface AnswerCopy<Question, Answer> {
  /** Undefined unless it answers this very question. The path is that of the endpoint which answers it. */
  read(question: Question, path: string): Answer | undefined
  keep?(question: Question, answer: Answer, path: string): void
}

export interface AnswerOptions<Question, Answer> {
  /** How long an answer does without being asked for again, in ms, on one day. Without it, every show asks. */
  freshFor?: number
  /** Shown at once, while the backend is asked. */
  copy?: AnswerCopy<Question, Answer>
  /** Asks again every two seconds, for three minutes at most, while the backend works something out. */
  pollWhile?: (answer: Answer) => boolean
  onPollingGivenUp?: () => void
  /** What signed-out users may ask, too. */
  forEverybody?: boolean
  /** Says so whenever what stands on screen couldn't be renewed, not only after a reload by hand. */
  tellsWhenOld?: boolean
}

/** What a function puts together, such as an answer that comes in pieces. */
interface OwnAnswer {
  /** By which it is known. What an endpoint answers is known by the endpoint. */
  name: string
  /** The endpoint whose writes make it old. Any change of the books does otherwise. */
  about?: Endpoint
}

type Ask<Question, Answer> = (question: Question, options: CallOptions) => Promise<Answer>

/** Each asks again for an answer that its page couldn't read. */
const retries = new WeakMap<PageLife, Set<() => unknown>>()

const pollEvery = 2000
const mostPolls = 90

/**
 * Asks one question of the backend, and shows what answers it: when its page shows, when the question changes, and
 * after each write that may have changed the answer. Hidden pages rest. A component only reads `data`, `state` and
 * `problem`; `reload` is for pulling down and trying again, `change` for what the user did and the backend will say.
 */
export function useAnswer<E extends Endpoint>(
  endpoint: E & (object extends GivenTo<E> ? unknown : never),
): ShownAnswer<GivenTo<E>, AnswerOf<E>>
export function useAnswer<E extends Endpoint>(
  endpoint: E,
  question: () => GivenTo<E> | undefined,
  options?: AnswerOptions<GivenTo<E>, AnswerOf<E>>,
): ShownAnswer<GivenTo<E>, AnswerOf<E>>
export function useAnswer<Question extends object, Answer>(
  ask: Ask<Question, Answer>,
  question: () => Question | undefined,
  options: AnswerOptions<Question, Answer> & OwnAnswer,
): ShownAnswer<Question, Answer>
export function useAnswer<Question extends object, Answer>(
  source: Ask<Question, Answer> | Endpoint,
  question: () => Question | undefined = () => ({}) as Question,
  options: AnswerOptions<Question, Answer> & Partial<OwnAnswer> = {},
): ShownAnswer<Question, Answer> {
  const user = useUserStore()
  const page = findPage()
  const isVisible = () => page?.visible.value ?? true
  const path = typeof source === 'function' ? (options.about?.path ?? '/') : source.path
  const name = options.name ?? path
  const send: Ask<Question, Answer> =
    typeof source === 'function'
      ? source
      : (given, display) => call(source, given as never, display) as Promise<Answer>

  const wanted = computed(() => {
    const asked = user.ledgerOwner || options.forEverybody ? question() : undefined
    return asked && { asked, key: questionOf(user.ledgerOwner, name, asked) }
  })
  /** The question on screen with what is known of its answer. A hidden page keeps both as they are. */
  const current = shallowRef<{ asked: Question; entry: KeptAnswer<Answer>; outlived?: Answer }>()
  const data = computed(() => {
    const { entry, outlived } = current.value ?? {}
    const answer = entry?.answer.value
    return answer === outlived ? undefined : answer
  })
  const isSeen = () => isVisible() && data.value !== undefined

  function look(): void {
    const next = wanted.value
    const before = current.value
    if (next && next.key === before?.entry.question) return readmitAnswer(before.entry)
    before?.entry.users.delete(isSeen)
    if (!next) return void (current.value = undefined)
    const entry = keptAnswer<Answer>(next.key, path)
    // To who comes anew, nothing is shown that a write has made old; the first one reads the device's copy for all.
    if (!entry.askedAt && !entry.users.size) {
      entry.answer.value = undefined
      takeCopy(next.asked, entry)
    }
    // Pages that lie below keep it all the same.
    const outlived = isOutlived(entry) ? (entry.answer.value ?? undefined) : undefined
    entry.users.add(isSeen)
    current.value = { asked: next.asked, entry, outlived }
  }

  function takeCopy(asked: Question, entry: KeptAnswer<Answer>) {
    const copy = sparingThePage(() => options.copy?.read(asked, path))
    const isOurs = typeof source === 'function' || recognise(source.mark, copy) !== undefined
    if (isOurs) entry.answer.value = copy
  }

  async function load(): Promise<void> {
    const shown = current.value
    if (!shown || !(user.isLoggedIn || options.forEverybody)) return
    const { asked, entry } = shown
    const before = entry.askedAt
    await askFor(entry, () => send(asked, { errorDisplay: 'silent' }))
    if (options.tellsWhenOld) tellIfOld()
    const { value: answer } = entry.answer
    if (answer === undefined || entry.askedAt <= before) return
    sparingThePage(() => options.copy?.keep?.(asked, answer, path))
  }

  function loadUnlessFresh() {
    const entry = current.value?.entry
    if (entry && !isFresh(entry, options.freshFor ?? 0)) void load()
  }

  // What stands on screen changes with the question, before anything is drawn. Where midnight passes in sight, all of it is
  // asked for again once one answer tells of the new day: none stands beside yesterday's.
  watch(
    [() => wanted.value?.key, isVisible, getTodayString],
    () => {
      if (!isVisible()) return
      look()
      loadUnlessFresh()
    },
    { immediate: true, flush: 'sync' },
  )
  // Several writes of one moment ask once.
  watch(
    () => current.value?.entry.outdated.value,
    (now, before) => {
      if (before !== undefined && now !== undefined && isVisible()) void load()
    },
  )
  onScopeDispose(() => {
    current.value?.entry.users.delete(isSeen)
  })

  /** Each reload by hand begins another three minutes. */
  const series = shallowRef(0)
  const polls = () => isVisible() && data.value !== undefined && options.pollWhile?.(data.value) === true
  usePolling(polls, () => series.value, load, options.onPollingGivenUp)

  async function settled() {
    while (current.value?.entry.flight) await current.value.entry.flight.done
  }

  const failure = computed(() => current.value?.entry.failure.value)
  const problem = computed(() =>
    failure.value === undefined ? '' : serverReason(failure.value) || '请检查网络后重试',
  )

  /** With nothing to show, the page itself says what went wrong. */
  function tellIfOld() {
    if (!problem.value || data.value === undefined || !isVisible()) return
    showToast({ title: serverReason(failure.value) || '刷新失败，显示的是上次结果' })
  }

  const state = computed<AnswerState>(() => {
    if (!current.value) return 'idle'
    if (data.value !== undefined) return 'ready'
    return failure.value === undefined || current.value.entry.isAsking.value ? 'waiting' : 'failed'
  })
  const ofPage = page && (retries.get(page) ?? new Set())
  if (ofPage) {
    retries.set(page, ofPage)
    const retry = () => state.value === 'failed' && load()
    ofPage.add(retry)
    onScopeDispose(() => ofPage.delete(retry))
  }

  return {
    data,
    shown: computed(() => (data.value === undefined ? undefined : current.value?.asked)),
    state,
    problem,
    failure,
    isAsking: computed(() => current.value?.entry.isAsking.value ?? false),
    async reload() {
      const entry = current.value?.entry
      series.value += 1
      await load()
      await settled()
      if (!entry || entry !== current.value?.entry) return false
      tellIfOld()
      if (problem.value) return false
      // What one part of a page can read again, the others can, too: none waits for a tap of its own.
      ofPage?.forEach((retry) => retry())
      return true
    },
    async renew() {
      const { asked, entry } = current.value!
      const answer = await send(asked, quietly)
      // An older one that is still on its way doesn't take its place.
      changeAnswer(entry, () => answer)
      entry.answer.value = answer
      return answer
    },
    change(edit) {
      if (current.value) changeAnswer(current.value.entry, edit)
    },
    settled,
  }
}

/** So long an answer does that nobody has looked at yet, in ms. */
const aheadFor = 10 * 60_000

/**
 * For what a tap is about to show: asked for already, unless it is known and nothing has made it old. Whoever shows it
 * asks again, so nobody hears of a failure.
 */
export async function askAhead<E extends Endpoint>(endpoint: E, asked: GivenTo<E>): Promise<void> {
  const { path } = endpoint
  const entry = keptAnswer(questionOf(useUserStore().ledgerOwner, path, asked), path)
  const options = { errorDisplay: 'silent', isAhead: true } as const
  if (!isFresh(entry, aheadFor)) await askFor(entry, () => call(endpoint, asked as never, options))
}

/** A device may hold anything, or have no room: that costs the copy alone. */
function sparingThePage<T>(work: () => T): T | undefined {
  try {
    return work()
  } catch (error) {
    console.warn('[useAnswer] 本地副本不可用:', error)
    return undefined
  }
}

export interface ShownAnswer<Question, Answer> {
  data: ComputedRef<Answer | undefined>
  /** The question that `data` answers. */
  shown: ComputedRef<Question | undefined>
  state: ComputedRef<AnswerState>
  /** Why the newest try failed, for users; data of an earlier one may stand all the same. */
  problem: ComputedRef<string>
  /** What the newest try failed with, for statistics; users read `problem`. */
  failure: ComputedRef<unknown>
  isAsking: ComputedRef<boolean>
  /** Asks anew; false when that failed, which the user has been told by then. */
  reload(): Promise<boolean>
  /** For who writes on the ground of it: what is there now. Rejects when nobody can tell. */
  renew(): Promise<Answer>
  /** Edits the answer in place, also one that is on its way. The next answer replaces it. */
  change(edit: (answer: Answer) => Answer): void
  /** Once nothing is on its way any more. */
  settled(): Promise<void>
}

/** As much of an answer as drawing it takes. */
export interface DrawnAnswer<Data> {
  data: Readonly<Ref<Data | undefined>>
  problem: Readonly<Ref<string>>
  isAsking: Readonly<Ref<boolean>>
  reload(): Promise<unknown>
}

function usePolling(
  isWanted: () => boolean,
  series: () => number,
  load: () => Promise<void>,
  onGivenUp?: () => void,
) {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)
  watch(
    [isWanted, series],
    ([wanted]) => {
      stop()
      if (!wanted) return
      let polls = 0
      timer = setInterval(() => {
        polls += 1
        if (polls < mostPolls) return void load()
        stop()
        onGivenUp?.()
      }, pollEvery)
    },
    { immediate: true },
  )
  onScopeDispose(stop)
}
