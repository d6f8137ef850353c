import { chooseReplaceOrKeepBoth, confirmSecondEntry, confirmUnknownOutcome } from './mutationPrompts'
import type { AnyMutation, Attempt, Mutation, Relation } from './useMutation'

/**
 * The checks before `useMutation` sends a job: it may be stored already, by an attempt that got no response. They
 * resolve to undefined if the user cancels.
 */
interface Decision {
  /** An earlier attempt whose idempotency key the job reuses, so that the backend stores only one of the two. */
  sameKeyAs?: Attempt
  hadDuplicate: boolean
}

/** The user is only asked about equal entries: the backend reports if it stored a different one with the same key. */
export async function checkWithKeys<Duplicate>(
  job: Mutation<unknown, Duplicate>,
  relation: Relation,
  unconfirmed?: Attempt,
): Promise<Decision | undefined> {
  if (relation === 'the same again') return { sameKeyAs: unconfirmed, hadDuplicate: false }
  const mayBeStored = relation === 'alike'
  const needsSearch = mayBeStored || job.allowDuplicate !== undefined
  const decision = needsSearch ? await searchAndAsk(job, mayBeStored) : { hadDuplicate: false }
  return decision && { ...decision, sameKeyAs: relation === 'something else' ? unconfirmed : undefined }
}

/** For a backend that doesn't support idempotency keys: searches the ledger for the earlier entry. */
export async function checkWithoutKeys<Duplicate>(
  job: Mutation<unknown, Duplicate>,
  relation: Relation,
  unconfirmed?: Attempt,
): Promise<Decision | undefined> {
  const isDifferent = relation === 'something else' && !overwrites(job, unconfirmed!.jobs)
  if (isDifferent && !(await allowsBoth(unconfirmed!))) return undefined
  const isRetry = relation === 'the same again'
  const decision = await searchAndAsk(job, isRetry || relation === 'alike')
  return decision && { ...decision, sameKeyAs: isRetry ? unconfirmed : undefined }
}

/** Whether the job adds an entry, rather than updating a record. */
export const addsEntry = ({ findDuplicate, undo }: Pick<AnyMutation, 'findDuplicate' | 'undo'>) =>
  Boolean(findDuplicate ?? undo)

/** Whether the job writes the same record as the earlier ones. */
export const overwrites = ({ recordKey }: Pick<AnyMutation, 'recordKey'>, earlierJobs: AnyMutation[]) =>
  recordKey !== undefined && earlierJobs.every((earlier) => earlier.recordKey === recordKey)

export async function searchDuplicate<Duplicate>({
  findDuplicate,
}: Pick<Mutation<unknown, Duplicate>, 'findDuplicate'>): Promise<Duplicate | null | 'unknown'> {
  try {
    return (await findDuplicate?.()) ?? null
  } catch (failure) {
    console.warn('[Write] 查重失败:', failure)
    return 'unknown'
  }
}

async function searchAndAsk<Duplicate>(
  job: Mutation<unknown, Duplicate>,
  mayBeStored: boolean,
): Promise<Decision | undefined> {
  const duplicate = await searchDuplicate(job)
  if (duplicate && !(await allowsDuplicate(duplicate, job, mayBeStored))) return undefined
  return { hadDuplicate: Boolean(duplicate) }
}

/** Whether to save although there is an equal entry, or the search for one failed. */
async function allowsDuplicate<Duplicate>(
  duplicate: Duplicate | 'unknown',
  job: Mutation<unknown, Duplicate>,
  mayBeStored: boolean,
): Promise<boolean> {
  if (duplicate === 'unknown') return !mayBeStored || confirmUnknownOutcome(job.name)
  if (job.allowDuplicate) return job.allowDuplicate(duplicate as Duplicate)
  return !mayBeStored || confirmSecondEntry(job.name)
}

/** Whether to send a different job although the earlier one is or may be stored. */
async function allowsBoth({ jobs }: Attempt): Promise<boolean> {
  const earlier = jobs.at(-1)!
  const stored = earlier.findDuplicate ? await searchDuplicate(earlier) : 'unknown'
  if (stored === 'unknown') return confirmUnknownOutcome(earlier.name)
  // If only one is allowed, the backend rejects the second itself.
  return (
    !stored || earlier.isUnique || (await chooseReplaceOrKeepBoth(earlier.name, { both: true })) === 'both'
  )
}
