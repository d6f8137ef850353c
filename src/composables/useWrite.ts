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

/** Options that `send` passes on to each of its calls, among them the idempotency key. */
export type Once = Pick<CallOptions, 'key' | 'ground' | 'errorDisplay' | 'timeout'>

export interface WriteJob<Stored, Same> {
  /** The record's name in messages, e.g. "这笔记录". */
  name: string
  /**
   * The confirmed form data. If an attempt got no response, an equal draft is a retry, not a second entry; without a
   * draft, every press is a new write. Read after `check`, which may still change it.
   */
  draft?: unknown
  send(once: Once): Promise<Stored>
  /** A last check or question before sending; false cancels. */
  check?(): Promise<boolean>
  /**
   * Looks for an equal entry in the books. A job that adds an entry needs this or `takeBack`; a job with neither
   * counts as an update, which is safe to repeat.
   */
  findSame?(): Promise<Same | null | undefined>
  /**
   * Asks whether to save although there is an equal entry. Without it, the user is only asked if that entry may come
   * from an earlier attempt without a response.
   */
  confirmSame?(same: Same): Promise<boolean>
  /**
   * Deletes what this job stored. Needed when an attempt got no response, and the user then saves something else in
   * its place.
   */
  takeBack?(stored: Exclude<Stored, void>, once: Once): Promise<unknown>
  /** Only one such record can exist, so the user isn't asked whether to keep both. */
  isOnlyOne?: boolean
  /**
   * Identifies the record that is written, such as the day of a valuation. A later job for the same one overwrites it
   * without asking.
   */
  place?: string
  /** Runs after saving, even if the page was closed meanwhile: to notify other pages and save related data. */
  onStored?(stored: Stored | undefined): unknown
  /** The message if the backend rejects the write without a reason. */
  refused?: string
}

/** Thrown by `send` when the user cancels: nothing is stored, and no message is shown. */
export const declined = Symbol('declined')

/** `answer` is undefined if the response was lost, but the entry was found in the books. */
export interface Written<Stored> {
  answer: Stored | undefined
}

type AnyJob = WriteJob<unknown, unknown>

/**
 * A job, or a function that builds one from current data. The function runs again if another device has written
 * meanwhile; it returns undefined to cancel, once the user knows why.
 */
type Ordered<Stored, Same> = WriteJob<Stored, Same> | (() => Promise<WriteJob<Stored, Same> | undefined>)

interface Attempt {
  key: string
  content: string
  /** How often the form had been opened by then. */
  opening: number
  ground: Ground
  /** All jobs sent with this key, one after the other, because none got a response. At most one is stored. */
  jobs: AnyJob[]
}

/** How a job relates to an earlier one that got no response, and may or may not be stored. */
type Relation =
  /** There is no such earlier job, or an unrelated one. */
  | 'new'
  /** A retry. */
  | 'the same again'
  /** Equal data, but the form was reopened: a retry, or a second entry that happens to be equal. */
  | 'alike'
  /** Different data: it may replace the earlier entry, or be added to it. */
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
 * Saves what the user confirmed exactly once, also when a response is lost. Resolves to undefined if nothing was
 * stored (the user has been told) or if the page was closed meanwhile.
 *
 * - `single`: for a form that creates one entry. After saving, nothing more is written until `begin`.
 * - `form`: for a form that can be saved repeatedly.
 *
 * Both lock the page's fields while saving.
 */
export function useWrite({ single = false, form = false } = {}) {
  const lockFields = useFieldLock()
  const isWriting = shallowRef(false)
  const isStored = shallowRef(false)
  /** The last attempt without a response. A retry reuses its idempotency key. */
  let unclear: Attempt | undefined
  /** Incremented when the form is reopened or closed, so that it ignores the outcome of earlier writes. */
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
    // Look for an equal entry if the user is to be asked about it, or if there are no idempotency keys to prevent
    // duplicates.
    const looksFirst = !keepsKeys || job.confirmSame !== undefined
    const { mayBeStored, looks, takesKey } = {
      new: { mayBeStored: false, looks: looksFirst, takesKey: false },
      'the same again': { mayBeStored: true, looks: !keepsKeys, takesKey: true },
      alike: { mayBeStored: true, looks: true, takesKey: false },
      // Reuses the earlier job's key, so that the backend can store only one of the two.
      'something else': { mayBeStored: false, looks: looksFirst, takesKey: keepsKeys },
    }[relation]

    // With idempotency keys, the backend reports if the earlier entry was stored; without them, check and ask here.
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
      // The user has been told already, e.g. because somebody else signed in: their books must not be searched.
      if (hasBeenTold(failure)) return undefined
    }
    if (!keepsIdempotencyKeys() && job.findSame && !hadSame) {
      const same = await look(job)
      if (same && same !== 'unknown') {
        unclear = undefined
        // Other answers may have been fetched before the entry was stored.
        expireAnswers()
        return { answer: undefined }
      }
    }
    return (await wantsAnotherTry(job.name)) ? send(job, attempt, hadSame) : undefined
  }

  /** The key was used by an earlier, different entry, which is stored: replace it, or keep both. */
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
    /** Disables the save button: a write is running, or the form's only entry is stored. */
    isTaken: computed(() => isWriting.value || (single && isStored.value)),
    /** Call it when the form opens for another entry. */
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

/** Whether to save although there is an equal entry, or the search for one failed. */
async function isWantedBeside<Same>(
  known: Same | 'unknown',
  job: Pick<WriteJob<unknown, Same>, 'name' | 'confirmSame'>,
  mayBeStored: boolean,
): Promise<boolean> {
  if (known === 'unknown') return !mayBeStored || wantsUnsure(job.name)
  if (job.confirmSame) return job.confirmSame(known as Same)
  return !mayBeStored || wantsAnother(job.name)
}

/** No message for a 401: the sign-in page is open already. */
function tellRefusal(failure: unknown, { name, refused }: { name: string; refused?: string }): void {
  if (statusOf(failure) === 401) return
  showInfo(serverReason(failure) || refused || `${name}没有保存，请重试`)
}

const hasBeenTold = (failure: unknown) =>
  (failure as { _errorNotified?: boolean } | null)?._errorNotified === true

/** Without idempotency keys: whether to send a different entry, given what became of the earlier one. */
async function isAnotherThan({ jobs }: Attempt): Promise<boolean> {
  const earlier = jobs.at(-1)!
  const same = earlier.findSame ? await look(earlier) : 'unknown'
  if (same === 'unknown') return wantsUnsure(earlier.name)
  // If only one is allowed, the backend rejects the second itself.
  return !same || earlier.isOnlyOne || (await chooseBetween(earlier.name, { both: true })) === 'both'
}

const unlessGone = (failure: unknown) => {
  if (!isGone(failure)) throw failure
}

/** Deletes entries that were stored together, skipping those that an earlier attempt deleted. */
export async function takeBackEach(
  entries: { id: string }[],
  once: Once,
  takeBackOne: (id: string, once: Once) => Promise<unknown>,
): Promise<void> {
  for (const { id } of entries) await takeBackOne(id, { ...once, key: `${once.key}-${id}` }).catch(unlessGone)
}

/**
 * Finds the stored job by sending each again with the same key: the backend repeats the stored one's response, and
 * rejects the others. Then deletes it.
 */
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
