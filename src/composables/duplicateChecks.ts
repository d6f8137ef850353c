import type { AnyMutation, Attempt, Mutation } from './mutation'
import { chooseReplaceOrKeepBoth, confirmSecondEntry, confirmUnknownOutcome } from './mutationPrompts'

/** How a mutation relates to the last attempt, which got no response and may or may not be stored. */
type Relation =
  /** There is no such attempt, or it has nothing to do with this mutation. */
  | 'new'
  /** A retry. */
  | 'the same again'
  /** Equal data, but the form was reopened: a retry, or a second entry that happens to be equal. */
  | 'alike'
  /** Different data: it may replace the earlier entry, or be a second one. */
  | 'something else'

export function relationTo(
  unconfirmed:
    | { content: string; opening: number; mutations: Pick<AnyMutation, 'findDuplicate' | 'undo'>[] }
    | undefined,
  now: { content: string; opening: number; adds: boolean },
): Relation {
  if (!unconfirmed) return 'new'
  if (unconfirmed.content === now.content)
    return unconfirmed.opening === now.opening ? 'the same again' : 'alike'
  return now.adds && unconfirmed.mutations.some(addsEntry) ? 'something else' : 'new'
}

/**
 * How to send a mutation, after checking what an earlier attempt that got no response has stored. The checks resolve to
 * undefined if the user cancels.
 */
interface Decision {
  /** An earlier attempt whose idempotency key the mutation reuses, so that the backend stores only one of the two. */
  sameKeyAs?: Attempt
  hadDuplicate: boolean
}

/**
 * For a backend that supports idempotency keys. It rejects a different entry with a key that was already used, so the
 * app only has to search for equal entries.
 */
export async function checkWithKeys<Duplicate>(
  mutation: Mutation<unknown, Duplicate>,
  relation: Relation,
  unconfirmed?: Attempt,
): Promise<Decision | undefined> {
  if (relation === 'the same again') return { sameKeyAs: unconfirmed, hadDuplicate: false }
  const mayBeStored = relation === 'alike'
  const needsSearch = mayBeStored || mutation.allowDuplicate !== undefined
  const decision = needsSearch ? await searchAndAsk(mutation, mayBeStored) : { hadDuplicate: false }
  return decision && { ...decision, sameKeyAs: relation === 'something else' ? unconfirmed : undefined }
}

/** For a backend that doesn't support idempotency keys: searches the ledger for the earlier entry. */
export async function checkWithoutKeys<Duplicate>(
  mutation: Mutation<unknown, Duplicate>,
  relation: Relation,
  unconfirmed?: Attempt,
): Promise<Decision | undefined> {
  const isDifferent = relation === 'something else' && !overwrites(mutation, unconfirmed!.mutations)
  if (isDifferent && !(await allowsBoth(unconfirmed!))) return undefined
  const isRetry = relation === 'the same again'
  const decision = await searchAndAsk(mutation, isRetry || relation === 'alike')
  return decision && { ...decision, sameKeyAs: isRetry ? unconfirmed : undefined }
}

/** Whether the mutation adds an entry, rather than updating a record. */
export const addsEntry = ({ findDuplicate, undo }: Pick<AnyMutation, 'findDuplicate' | 'undo'>) =>
  Boolean(findDuplicate ?? undo)

export const overwrites = ({ recordKey }: Pick<AnyMutation, 'recordKey'>, earlierMutations: AnyMutation[]) =>
  recordKey !== undefined && earlierMutations.every((earlier) => earlier.recordKey === recordKey)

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
  mutation: Mutation<unknown, Duplicate>,
  mayBeStored: boolean,
): Promise<Decision | undefined> {
  const duplicate = await searchDuplicate(mutation)
  if (duplicate && !(await allowsDuplicate(duplicate, mutation, mayBeStored))) return undefined
  return { hadDuplicate: Boolean(duplicate) }
}

/** Whether to save although there is an equal entry, or the search for one failed. */
async function allowsDuplicate<Duplicate>(
  duplicate: Duplicate | 'unknown',
  mutation: Mutation<unknown, Duplicate>,
  mayBeStored: boolean,
): Promise<boolean> {
  if (duplicate === 'unknown') return !mayBeStored || confirmUnknownOutcome(mutation.name)
  if (mutation.allowDuplicate) return mutation.allowDuplicate(duplicate as Duplicate)
  return !mayBeStored || confirmSecondEntry(mutation.name)
}

/** Whether to send a different mutation although the earlier one is or may be stored. */
async function allowsBoth({ mutations }: Attempt): Promise<boolean> {
  const earlier = mutations.at(-1)!
  const stored = earlier.findDuplicate ? await searchDuplicate(earlier) : 'unknown'
  if (stored === 'unknown') return confirmUnknownOutcome(earlier.name)
  // If only one such record can exist, the backend rejects the second, so don't ask.
  return (
    !stored || earlier.isUnique || (await chooseReplaceOrKeepBoth(earlier.name, { both: true })) === 'both'
  )
}
