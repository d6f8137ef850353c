import { computed, onScopeDispose, shallowRef } from 'vue'
import { statusOf } from '@/platform/http'
import { isIdempotencyKeyReused, isOutcomeUnknown, silentErrors, type CallOptions } from '@/utils/call'
import { clientErrorToasts } from '@/utils/errorCode'
import { isVersionConflict, retryOnConflict, type BaseVersion } from '@/utils/ledgerVersion'
import { isNotFound, markQueriesStale } from '@/utils/queryCache'
import { randomId } from '@/utils/randomId'
import { isOffline, supportsIdempotencyKeys } from '@/utils/request'
import { serverReason, showInfo } from '@/utils/toast'
import {
  chooseReplaceOrKeepBoth,
  confirmRetry,
  confirmSecondEntry,
  confirmUnknownOutcome,
} from './mutationPrompts'
import { useFieldLock } from './useFieldLock'

/** Options that `send` passes on to each of its calls, among them the idempotency key. */
export type MutationContext = Pick<CallOptions, 'key' | 'baseVersion' | 'errorDisplay' | 'timeout'>

export interface Mutation<Stored, Same> {
  /** The record's name in messages, e.g. "这笔记录". */
  name: string
  /**
   * The confirmed form data. If an attempt got no response, an equal draft is a retry, not a second entry; without a
   * draft, every press is a new write. Read after `check`, which may still change it.
   */
  draft?: unknown
  send(context: MutationContext): Promise<Stored>
  /** A last check or question before sending; false cancels. */
  check?(): Promise<boolean>
  /**
   * Looks for an equal entry in the books. A job that adds an entry needs this or `undo`; a job with neither
   * counts as an update, which is safe to repeat.
   */
  findDuplicate?(): Promise<Same | null | undefined>
  /**
   * Asks whether to save although there is an equal entry. Without it, the user is only asked if that entry may come
   * from an earlier attempt without a response.
   */
  allowDuplicate?(same: Same): Promise<boolean>
  /**
   * Deletes what this job stored. Needed when an attempt got no response, and the user then saves something else in
   * its place.
   */
  undo?(stored: Exclude<Stored, void>, context: MutationContext): Promise<unknown>
  /** Only one such record can exist, so the user isn't asked whether to keep both. */
  isUnique?: boolean
  /**
   * Identifies the record that is written, such as the day of a valuation. A later job for the same one overwrites it
   * without asking.
   */
  place?: string
  /** Runs after saving, even if the page was closed meanwhile: to notify other pages and save related data. */
  onSuccess?(stored: Stored | undefined): unknown
  /** The message if the backend rejects the write without a reason. */
  refused?: string
}

/** Thrown by `send` when the user cancels: nothing is stored, and no message is shown. */
export const declined = Symbol('declined')

/** `answer` is undefined if the response was lost, but the entry was found in the books. */
export interface MutationResult<Stored> {
  answer: Stored | undefined
}

type AnyMutation = Mutation<unknown, unknown>

/**
 * A job, or a function that builds one from current data. The function runs again if another device has written
 * meanwhile; it returns undefined to cancel, once the user knows why.
 */
type Ordered<Stored, Same> = Mutation<Stored, Same> | (() => Promise<Mutation<Stored, Same> | undefined>)

interface Attempt {
  key: string
  content: string
  /** How often the form had been opened by then. */
  opening: number
  baseVersion: BaseVersion
  /** All jobs sent with this key, one after the other, because none got a response. At most one is stored. */
  jobs: AnyMutation[]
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
  former:
    { content: string; opening: number; jobs: Pick<AnyMutation, 'findDuplicate' | 'undo'>[] } | undefined,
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
export function useMutation({ single = false, form = false } = {}) {
  const lockFields = useFieldLock()
  const isSaving = shallowRef(false)
  const isStored = shallowRef(false)
  /** The last attempt without a response. A retry reuses its idempotency key. */
  let unclear: Attempt | undefined
  /** Incremented when the form is reopened or closed, so that it ignores the outcome of earlier writes. */
  let opening = 0
  onScopeDispose(() => void opening++)

  async function mutate<Stored, Same = unknown>(
    order: Ordered<Stored, Same>,
  ): Promise<MutationResult<Stored> | undefined> {
    if (isSaving.value || (single && isStored.value)) return undefined
    isSaving.value = true
    const unlock = single || form ? lockFields() : undefined
    const currentOpening = opening
    try {
      if (await isOffline()) return void showInfo(clientErrorToasts.E901)
      const { job, written } = await retryOnConflict(
        async () => (typeof order === 'function' ? prepare(order) : order),
        async (job, baseVersion) => ({ job, written: job && (await run(job, baseVersion)) }),
      )
      if (!written) return undefined
      await job?.onSuccess?.(written.answer)
      if (currentOpening !== opening) return undefined
      isStored.value = true
      return written
    } catch (failure) {
      if (!isVersionConflict(failure)) throw failure
      return void tellRefusal(failure, { name: '' })
    } finally {
      isSaving.value = false
      unlock?.()
    }
  }

  async function run<Stored, Same>(
    job: Mutation<Stored, Same>,
    baseVersion: BaseVersion,
  ): Promise<MutationResult<Stored> | undefined> {
    if (job.check && !(await prepare(job.check))) return undefined
    const content = job.draft === undefined ? randomId() : JSON.stringify(job.draft)
    const former = unclear
    const relation = relationTo(former, { content, opening, adds: adds(job) })
    const keepsKeys = supportsIdempotencyKeys()
    // Look for an equal entry if the user is to be asked about it, or if there are no idempotency keys to prevent
    // duplicates.
    const looksFirst = !keepsKeys || job.allowDuplicate !== undefined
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
    const jobs = [...(before?.jobs ?? []), job as AnyMutation]
    return send(job, { key: before?.key ?? randomId(), content, opening, baseVersion, jobs }, Boolean(known))
  }

  async function send<Stored, Same>(
    job: Mutation<Stored, Same>,
    attempt: Attempt,
    hadSame: boolean,
  ): Promise<MutationResult<Stored> | undefined> {
    try {
      const response = await job.send({ key: attempt.key, baseVersion: attempt.baseVersion, ...silentErrors })
      unclear = undefined
      return { answer: response }
    } catch (failure) {
      if (isVersionConflict(failure)) throw failure
      if (failure === declined) return void (unclear = undefined)
      console.error(`[Write] ${job.name}:`, failure)
      if (isIdempotencyKeyReused(failure)) return sendAfter(attempt, job)
      if (!isOutcomeUnknown(failure)) {
        unclear = undefined
        tellRefusal(failure, job)
        return undefined
      }
      unclear = attempt
      // The user has been told already, e.g. because somebody else signed in: their books must not be searched.
      if (hasBeenTold(failure)) return undefined
    }
    if (!supportsIdempotencyKeys() && job.findDuplicate && !hadSame) {
      const same = await look(job)
      if (same && same !== 'unknown') {
        unclear = undefined
        // Other responses may have been fetched before the entry was stored.
        markQueriesStale()
        return { answer: undefined }
      }
    }
    return (await confirmRetry(job.name)) ? send(job, attempt, hadSame) : undefined
  }

  /** The key was used by an earlier, different entry, which is stored: replace it, or keep both. */
  async function sendAfter<Stored, Same>(
    { key, jobs, ...attempt }: Attempt,
    job: Mutation<Stored, Same>,
  ): Promise<MutationResult<Stored> | undefined> {
    const offered = { replace: jobs.some(({ undo }) => undo), both: !job.isUnique }
    const choice = adds(job) && !covers(job, jobs) ? await chooseReplaceOrKeepBoth(job.name, offered) : 'both'
    if (!choice) return undefined
    if (choice === 'replace' && !(await undo(jobs, key))) return undefined
    unclear = undefined
    return send(job, { ...attempt, key: randomId(), jobs: [job as AnyMutation] }, false)
  }

  return {
    mutate,
    isSaving: computed(() => isSaving.value),
    /** Disables the save button: a write is running, or the form's only entry is stored. */
    isSubmitDisabled: computed(() => isSaving.value || (single && isStored.value)),
    /** Call it when the form opens for another entry. */
    reset() {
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
    const refused = isOutcomeUnknown(failure) ? '网络不稳，还没有保存，请重试' : '保存失败，请重试'
    if (!hasBeenTold(failure)) tellRefusal(failure, { name: '', refused })
  }
}

const adds = ({ findDuplicate, undo }: Pick<AnyMutation, 'findDuplicate' | 'undo'>) =>
  Boolean(findDuplicate ?? undo)

const covers = ({ place }: Pick<AnyMutation, 'place'>, jobs: AnyMutation[]) =>
  place !== undefined && jobs.every((earlier) => earlier.place === place)

async function look<Same>({
  findDuplicate,
}: Pick<Mutation<unknown, Same>, 'findDuplicate'>): Promise<Same | null | 'unknown'> {
  try {
    return (await findDuplicate?.()) ?? null
  } catch (failure) {
    console.warn('[Write] 查重失败:', failure)
    return 'unknown'
  }
}

/** Whether to save although there is an equal entry, or the search for one failed. */
async function isWantedBeside<Same>(
  known: Same | 'unknown',
  job: Pick<Mutation<unknown, Same>, 'name' | 'allowDuplicate'>,
  mayBeStored: boolean,
): Promise<boolean> {
  if (known === 'unknown') return !mayBeStored || confirmUnknownOutcome(job.name)
  if (job.allowDuplicate) return job.allowDuplicate(known as Same)
  return !mayBeStored || confirmSecondEntry(job.name)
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
  const same = earlier.findDuplicate ? await look(earlier) : 'unknown'
  if (same === 'unknown') return confirmUnknownOutcome(earlier.name)
  // If only one is allowed, the backend rejects the second itself.
  return !same || earlier.isUnique || (await chooseReplaceOrKeepBoth(earlier.name, { both: true })) === 'both'
}

const unlessGone = (failure: unknown) => {
  if (!isNotFound(failure)) throw failure
}

/** Deletes entries that were stored together, skipping those that an earlier attempt deleted. */
export async function undoEach(
  entries: { id: string }[],
  context: MutationContext,
  takeBackOne: (id: string, context: MutationContext) => Promise<unknown>,
): Promise<void> {
  for (const { id } of entries)
    await takeBackOne(id, { ...context, key: `${context.key}-${id}` }).catch(unlessGone)
}

/**
 * Finds the stored job by sending each again with the same key: the backend repeats the stored one's response, and
 * rejects the others. Then deletes it.
 */
async function undo(jobs: AnyMutation[], key: string): Promise<boolean> {
  try {
    for (const job of jobs) {
      const stored = await job.send({ key, ...silentErrors }).catch((failure) => {
        if (!isIdempotencyKeyReused(failure)) throw failure
      })
      if (!stored || !job.undo) continue
      await job.undo(stored, { key: randomId(), ...silentErrors }).catch(unlessGone)
      return true
    }
  } catch (failure) {
    console.error('[Write] 撤回失败:', failure)
  }
  showInfo('刚才保存的没能撤回，请重试')
  return false
}
