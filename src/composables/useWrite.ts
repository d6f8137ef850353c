import { computed, onScopeDispose, shallowRef } from 'vue'
import { statusOf } from '@/platform/http'
import { expireAnswers, isGone } from '@/utils/answers'
import { isKeyTaken, isUnclear, quietly, type CallOptions } from '@/utils/call'
import { clientErrorToasts } from '@/utils/errorCode'
import { hasLostGround, onFirmGround, type Ground } from '@/utils/ground'
import { randomId } from '@/utils/randomId'
import { isCutOff, keepsIdempotencyKeys } from '@/utils/request'
import { serverReason, showInfo } from '@/utils/toast'
import { useFieldLock } from './useFieldLock'
import { chooseBetween, wantsAnother, wantsAnotherTry, wantsUnsure } from './writeQuestions'

/** What a call of a write needs to belong to it; every call of the write is handed the same. */
export type Once = Pick<CallOptions, 'key' | 'ground' | 'errorDisplay' | 'timeout'>

export interface WriteJob<Stored, Same> {
  /** What is written, as its user would call it: "这笔记录". */
  name: string
  /**
   * What was confirmed. The same draft again is the same entry; without one, every press is a new write. Read after
   * `check`, whose questions may still change it.
   */
  draft?: unknown
  send(once: Once): Promise<Stored>
  /** Whether the last look allows the write; the button stays taken meanwhile. */
  check?(): Promise<boolean>
  /**
   * An entry of the books like this one. Whatever adds an entry has this or `takeBack`: what has neither is a change,
   * which may be made again after others.
   */
  findSame?(): Promise<Same | null | undefined>
  /**
   * True when the user says that theirs is another one. Without it an entry like this one stands in no way, unless it
   * may be the one whose fate was unknown.
   */
  confirmSame?(same: Same): Promise<boolean>
  /**
   * Takes what this job stored out of the books again. When nobody heard of its end and something else is confirmed
   * after it, its user may let that take its place.
   */
  takeBack?(stored: Exclude<Stored, void>, once: Once): Promise<unknown>
  /** There can't be a second one beside it. */
  isOnlyOne?: boolean
  /** Where it stands in the books. Of two with the same place the later one holds, and nobody needs to be asked. */
  place?: string
  /** What other pages must learn, also when this one was left; and what else belongs to what was stored. */
  onStored?(stored: Stored | undefined): unknown
  /** Said when the service refuses without a reason. */
  refused?: string
}

/** Thrown by `send` when its user decides against it after all: nothing is stored, and there is nothing to tell. */
export const declined = Symbol('declined')

/** What was stored; without an answer when only a look into the books told that it was. */
export interface Written<Stored> {
  answer: Stored | undefined
}

type AnyJob = WriteJob<unknown, unknown>

/**
 * A job, or what makes one out of what is stored by now, and once more when others have written meanwhile; without one,
 * nothing is written and the user knows why.
 */
type Ordered<Stored, Same> = WriteJob<Stored, Same> | (() => Promise<WriteJob<Stored, Same> | undefined>)

interface Attempt {
  key: string
  content: string
  /** Of the form. */
  opening: number
  ground: Ground
  /** All that were sent under this key, each after the one before had an unclear end: one of them may be stored. */
  jobs: AnyJob[]
}

/** What is sent now, beside an entry whose fate nobody knows. */
type Relation =
  /** There is no such entry, or this one has nothing to do with it. */
  | 'new'
  /** One and the same: another try. */
  | 'the same again'
  /** Filled in alike after the form was opened anew: the same entry, or one like it. */
  | 'alike'
  /** It may take the place of the former one, or stand beside it. */
  | 'something else'

export function relationTo(
  former: { content: string; opening: number; jobs: Pick<AnyJob, 'findSame' | 'takeBack'>[] } | undefined,
  now: { content: string; opening: number; adds: boolean },
): Relation {
  if (!former) return 'new'
  if (former.content === now.content) return former.opening === now.opening ? 'the same again' : 'alike'
  return now.adds && former.jobs.some(adds) ? 'something else' : 'new'
}

/**
 * Writes what a user confirmed, once, and tells the truth about an unclear end. Resolves with nothing when it wasn't
 * stored (the user has been told) or when its page was left meanwhile: what follows a write belongs to its page.
 * With `single`, such as for the form of one new entry, nothing more is written until `begin`. With it, or with `form`
 * where more can follow, nothing that is filled in changes while it is written.
 */
export function useWrite({ single = false, form = false } = {}) {
  const lockFields = useFieldLock()
  const isWriting = shallowRef(false)
  const isStored = shallowRef(false)
  /** An entry whose fate nobody knows; trying it again keeps its key. */
  let unclear: Attempt | undefined
  /** Raised when the form is opened for another entry, or gone: what was sent before is not its business. */
  let opening = 0
  onScopeDispose(() => void opening++)

  async function write<Stored, Same = unknown>(
    order: Ordered<Stored, Same>,
  ): Promise<Written<Stored> | undefined> {
    if (isWriting.value || (single && isStored.value)) return undefined
    isWriting.value = true
    const unlock = single || form ? lockFields() : undefined
    const mine = opening
    try {
      if (await isCutOff()) return void showInfo(clientErrorToasts.E901)
      const { job, written } = await onFirmGround(
        async () => (typeof order === 'function' ? prepare(order) : order),
        async (job, ground) => ({ job, written: job && (await run(job, ground)) }),
      )
      if (!written) return undefined
      await job?.onStored?.(written.answer)
      if (mine !== opening) return undefined
      isStored.value = true
      return written
    } catch (failure) {
      if (!hasLostGround(failure)) throw failure
      return void tellRefusal(failure, { name: '' })
    } finally {
      isWriting.value = false
      unlock?.()
    }
  }

  async function run<Stored, Same>(
    job: WriteJob<Stored, Same>,
    ground: Ground,
  ): Promise<Written<Stored> | undefined> {
    if (job.check && !(await prepare(job.check))) return undefined
    const content = job.draft === undefined ? randomId() : JSON.stringify(job.draft)
    const former = unclear
    const relation = relationTo(former, { content, opening, adds: adds(job) })
    const keepsKeys = keepsIdempotencyKeys()
    // Where a question to the user depends on them, or no key keeps it from being stored twice, the books are read.
    const looksFirst = !keepsKeys || job.confirmSame !== undefined
    const { mayBeStored, looks, takesKey } = {
      new: { mayBeStored: false, looks: looksFirst, takesKey: false },
      'the same again': { mayBeStored: true, looks: !keepsKeys, takesKey: true },
      alike: { mayBeStored: true, looks: true, takesKey: false },
      // Under the key of the former one it is stored only if that one wasn't, and never will be.
      'something else': { mayBeStored: false, looks: looksFirst, takesKey: keepsKeys },
    }[relation]

    // With keys the service itself tells what became of the former one; without them its user does.
    const isBeside = relation === 'something else' && !covers(job, former!.jobs)
    if (isBeside && !keepsKeys && !(await isAnotherThan(former!))) return undefined
    const known = looks ? await look(job) : null
    if (known && !(await isWantedBeside(known, job, mayBeStored))) return undefined

    const before = takesKey ? former : undefined
    const jobs = [...(before?.jobs ?? []), job as AnyJob]
    return send(job, { key: before?.key ?? randomId(), content, opening, ground, jobs }, Boolean(known))
  }

  async function send<Stored, Same>(
    job: WriteJob<Stored, Same>,
    attempt: Attempt,
    hadSame: boolean,
  ): Promise<Written<Stored> | undefined> {
    try {
      const answer = await job.send({ key: attempt.key, ground: attempt.ground, ...quietly })
      unclear = undefined
      return { answer }
    } catch (failure) {
      if (hasLostGround(failure)) throw failure
      if (failure === declined) return void (unclear = undefined)
      console.error(`[Write] ${job.name}:`, failure)
      if (isKeyTaken(failure)) return sendAfter(attempt, job)
      if (!isUnclear(failure)) {
        unclear = undefined
        tellRefusal(failure, job)
        return undefined
      }
      unclear = attempt
      // Somebody else has signed in meanwhile: the books are not theirs to look into.
      if (hasBeenTold(failure)) return undefined
    }
    if (!keepsIdempotencyKeys() && job.findSame && !hadSame) {
      const same = await look(job)
      if (same && same !== 'unknown') {
        unclear = undefined
        // It may have come into the books after others had asked again.
        expireAnswers()
        return { answer: undefined }
      }
    }
    return (await wantsAnotherTry(job.name)) ? send(job, attempt, hadSame) : undefined
  }

  /** An earlier entry is stored, and says something else: this one takes its place, or stands beside it. */
  async function sendAfter<Stored, Same>(
    { key, jobs, ...attempt }: Attempt,
    job: WriteJob<Stored, Same>,
  ): Promise<Written<Stored> | undefined> {
    const offered = { replace: jobs.some(({ takeBack }) => takeBack), both: !job.isOnlyOne }
    const choice = adds(job) && !covers(job, jobs) ? await chooseBetween(job.name, offered) : 'both'
    if (!choice) return undefined
    if (choice === 'replace' && !(await takeBack(jobs, key))) return undefined
    unclear = undefined
    return send(job, { ...attempt, key: randomId(), jobs: [job as AnyJob] }, false)
  }

  return {
    write,
    isWriting: computed(() => isWriting.value),
    /** The button rests: a write runs, or the one entry of this form is stored. */
    isTaken: computed(() => isWriting.value || (single && isStored.value)),
    /** The form is opened for another entry. */
    begin() {
      opening += 1
      isStored.value = false
    },
  }
}

async function prepare<Job>(order: () => Promise<Job>): Promise<Job | undefined> {
  try {
    return await order()
  } catch (failure) {
    console.warn('[Write] 没有读到最新内容:', failure)
    const refused = isUnclear(failure) ? '网络不稳，还没有保存，请重试' : '保存失败，请重试'
    if (!hasBeenTold(failure)) tellRefusal(failure, { name: '', refused })
  }
}

const adds = ({ findSame, takeBack }: Pick<AnyJob, 'findSame' | 'takeBack'>) => Boolean(findSame ?? takeBack)

const covers = ({ place }: Pick<AnyJob, 'place'>, jobs: AnyJob[]) =>
  place !== undefined && jobs.every((earlier) => earlier.place === place)

async function look<Same>({
  findSame,
}: Pick<WriteJob<unknown, Same>, 'findSame'>): Promise<Same | null | 'unknown'> {
  try {
    return (await findSame?.()) ?? null
  } catch (failure) {
    console.warn('[Write] 查重失败:', failure)
    return 'unknown'
  }
}

/** Whether this one is to be stored although the books have its like, or can't be read. */
async function isWantedBeside<Same>(
  known: Same | 'unknown',
  job: Pick<WriteJob<unknown, Same>, 'name' | 'confirmSame'>,
  mayBeStored: boolean,
): Promise<boolean> {
  if (known === 'unknown') return !mayBeStored || wantsUnsure(job.name)
  if (job.confirmSame) return job.confirmSame(known as Same)
  return !mayBeStored || wantsAnother(job.name)
}

/** An expired sign-in needs no words: the sign-in page is open already. */
function tellRefusal(failure: unknown, { name, refused }: { name: string; refused?: string }): void {
  if (statusOf(failure) === 401) return
  showInfo(serverReason(failure) || refused || `${name}没有保存，请重试`)
}

const hasBeenTold = (failure: unknown) =>
  (failure as { _errorNotified?: boolean } | null)?._errorNotified === true

/** Without keys the books are asked what became of an earlier entry before something else is sent. */
async function isAnotherThan({ jobs }: Attempt): Promise<boolean> {
  const earlier = jobs.at(-1)!
  const same = earlier.findSame ? await look(earlier) : 'unknown'
  if (same === 'unknown') return wantsUnsure(earlier.name)
  // Where there can't be a second one, the service says so itself.
  return !same || earlier.isOnlyOne || (await chooseBetween(earlier.name, { both: true })) === 'both'
}

const unlessGone = (failure: unknown) => {
  if (!isGone(failure)) throw failure
}

/** Takes back entries that were stored together. Those that a try before this one took back are no obstacle. */
export async function takeBackEach(
  entries: { id: string }[],
  once: Once,
  takeBackOne: (id: string, once: Once) => Promise<unknown>,
): Promise<void> {
  for (const { id } of entries) await takeBackOne(id, { ...once, key: `${once.key}-${id}` }).catch(unlessGone)
}

/** Sent again under its key, what was stored is told once more and changes nothing; the others are refused. */
async function takeBack(jobs: AnyJob[], key: string): Promise<boolean> {
  try {
    for (const job of jobs) {
      const stored = await job.send({ key, ...quietly }).catch((failure) => {
        if (!isKeyTaken(failure)) throw failure
      })
      if (!stored || !job.takeBack) continue
      await job.takeBack(stored, { key: randomId(), ...quietly }).catch(unlessGone)
      return true
    }
  } catch (failure) {
    console.error('[Write] 撤回失败:', failure)
  }
  showInfo('刚才保存的没能撤回，请重试')
  return false
}
