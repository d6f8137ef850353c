import { computed, onScopeDispose, shallowRef } from 'vue'
import { isIdempotencyKeyReused, isOutcomeUnknown, silentErrors, type CallOptions } from '@/utils/call'
import { getStoredUser } from '@/utils/credentials'
import { clientErrorToasts } from '@/utils/errorCode'
import { isVersionConflict, retryOnConflict, type BaseVersion } from '@/utils/ledgerVersion'
import { isNotFound, markQueriesStale } from '@/utils/queryCache'
import { randomId } from '@/utils/randomId'
import { isOffline, supportsIdempotencyKeys } from '@/utils/request'
import { resolveUserId } from '@/utils/storage'
import { showInfo } from '@/utils/toast'
import { addsEntry, checkWithKeys, checkWithoutKeys, overwrites, searchDuplicate } from './duplicateChecks'
import { chooseReplaceOrKeepBoth, confirmRetry, hasShownError, showSaveError } from './mutationPrompts'
import { useFieldLock } from './useFieldLock'

/** Options that `Mutation.send` must pass to each of its requests, e.g. the idempotency key. */
export type MutationContext = Pick<CallOptions, 'key' | 'baseVersion' | 'errorDisplay' | 'timeout'>

/** A write, with all that is needed to repeat it safely. */
export interface Mutation<Stored, Duplicate> {
  /** The record's name in messages, e.g. "这笔记录". */
  name: string
  /**
   * The confirmed form data. After an attempt without a response, an equal draft means a retry, not a second entry;
   * without a draft, each call of `mutate` is a new write. Read after `check`, which may still change the draft.
   */
  draft?: unknown
  send(context: MutationContext): Promise<Stored>
  /** A last check or question before sending; false cancels. */
  check?(): Promise<boolean>
  /**
   * Looks for an equal entry in the ledger. A mutation that adds an entry needs this or `undo`; one with neither
   * counts as an update, which is safe to repeat.
   */
  findDuplicate?(): Promise<Duplicate | null | undefined>
  /**
   * Asks whether to save although there is an equal entry. Without it, the user is only asked if that entry may come
   * from an earlier attempt without a response.
   */
  allowDuplicate?(duplicate: Duplicate): Promise<boolean>
  /**
   * Deletes what this mutation stored. Needed when an attempt got no response, and the user then saves something
   * else in its place.
   */
  undo?(stored: Exclude<Stored, void>, context: MutationContext): Promise<unknown>
  /** Only one such record can exist, so the user isn't asked whether to keep both. */
  isUnique?: boolean
  /**
   * Identifies the record that is written, e.g. the day of a valuation. A later mutation with the same key overwrites
   * the record without asking the user.
   */
  recordKey?: string
  /** Runs after saving, even if the page was closed meanwhile: to notify other pages and save related data. */
  onSuccess?(stored: Stored | undefined): unknown
  /** The message if the backend rejects the write without a reason. */
  errorText?: string
}

/** Thrown by `send` when the user cancels: nothing is stored, and no message is shown. */
export const declined = Symbol('declined')

/** `response` is undefined if the response was lost, but the entry was found in the ledger. */
export interface MutationResult<Stored> {
  response: Stored | undefined
}

export type AnyMutation = Mutation<unknown, unknown>

/**
 * A mutation, or a function that builds one from current data. The function runs again if another device has written
 * meanwhile; it returns undefined to cancel, once the user knows why.
 */
type MutationOrBuilder<Stored, Duplicate> =
  Mutation<Stored, Duplicate> | (() => Promise<Mutation<Stored, Duplicate> | undefined>)

export interface Attempt {
  /** The idempotency key. */
  key: string
  baseVersion: BaseVersion
  /** The draft as text, to compare it with the next one. */
  content: string
  /** How often the form had been opened when this attempt was made. */
  opening: number
  /** All mutations that were sent with this idempotency key, newest last. The backend stores only one of them. */
  mutations: AnyMutation[]
  /** There was an equal entry before, so finding one doesn't mean that this attempt was stored. */
  hadDuplicate: boolean
}

/** How a mutation relates to the last attempt, which got no response and may or may not be stored. */
export type Relation =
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
 * Saves the confirmed data exactly once, even if a response is lost. `mutate` resolves to undefined if nothing was
 * stored (the user knows why) or if the page was closed meanwhile.
 *
 * - `single`: for a form that creates one entry. After saving, nothing more is written until `reset`.
 * - `form`: for a form that can be saved repeatedly.
 *
 * Both lock the page's fields while saving.
 *
 * If no response arrives, the attempt is remembered as unconfirmed, and the user can retry. The next mutation is
 * compared with it (`relationTo`). This decides whether the mutation reuses the idempotency key, with which the
 * backend stores only one of the two, and what the user is asked (`duplicateChecks.ts`).
 */
export function useMutation({ single = false, form = false } = {}) {
  const lockFields = useFieldLock()
  const isSaving = shallowRef(false)
  const isStored = shallowRef(false)
  /** The last attempt if it got no response. */
  let unconfirmed: Attempt | undefined
  /** Incremented when the form is reopened or closed, so that the form ignores the outcome of earlier writes. */
  let opening = 0
  onScopeDispose(() => void opening++)
  /** The user who saves. */
  let owner = ''

  async function mutate<Stored, Duplicate = unknown>(
    mutationOrBuilder: MutationOrBuilder<Stored, Duplicate>,
  ): Promise<MutationResult<Stored> | undefined> {
    if (isSaving.value || (single && isStored.value)) return undefined
    isSaving.value = true
    owner = signedInUser()
    const unlock = single || form ? lockFields() : undefined
    const currentOpening = opening
    try {
      if (await isOffline()) return void showInfo(clientErrorToasts.E901)
      const { mutation, result } = await retryOnConflict(
        async () =>
          typeof mutationOrBuilder === 'function' ? prepare(mutationOrBuilder) : mutationOrBuilder,
        async (mutation, baseVersion) => ({
          mutation,
          result: mutation && (await save(mutation, baseVersion)),
        }),
      )
      if (!result) return undefined
      await mutation?.onSuccess?.(result.response)
      if (currentOpening !== opening) return undefined
      isStored.value = true
      return result
    } catch (failure) {
      if (!isVersionConflict(failure)) throw failure
      return void showSaveError(failure)
    } finally {
      isSaving.value = false
      unlock?.()
    }
  }

  /** Sends the mutation, unless it may be stored already and the user cancels. */
  async function save<Stored, Duplicate>(
    mutation: Mutation<Stored, Duplicate>,
    baseVersion: BaseVersion,
  ): Promise<MutationResult<Stored> | undefined> {
    if (mutation.check && !(await prepare(mutation.check))) return undefined
    const content = mutation.draft === undefined ? randomId() : JSON.stringify(mutation.draft)
    const relation = relationTo(unconfirmed, { content, opening, adds: addsEntry(mutation) })
    const check = supportsIdempotencyKeys() ? checkWithKeys : checkWithoutKeys
    const checked = await check(mutation, relation, unconfirmed)
    if (!checked) return undefined
    const { sameKeyAs, hadDuplicate } = checked
    const key = sameKeyAs?.key ?? randomId()
    const mutations = [...(sameKeyAs?.mutations ?? []), mutation as AnyMutation]
    return send(mutation, { key, baseVersion, content, opening, mutations, hadDuplicate })
  }

  async function send<Stored, Duplicate>(
    mutation: Mutation<Stored, Duplicate>,
    attempt: Attempt,
  ): Promise<MutationResult<Stored> | undefined> {
    // If somebody else has signed in during the checks, e.g. in another window, don't save in their ledger.
    const user = signedInUser()
    if (owner && user && user !== owner) return undefined
    try {
      const { key, baseVersion } = attempt
      const response = await mutation.send({ key, baseVersion, ...silentErrors })
      unconfirmed = undefined
      return { response }
    } catch (failure) {
      if (isVersionConflict(failure)) throw failure
      if (failure === declined) return void (unconfirmed = undefined)
      console.error(`[Write] ${mutation.name}:`, failure)
      if (isIdempotencyKeyReused(failure)) return replaceOrKeepBoth(mutation, attempt)
      unconfirmed = isOutcomeUnknown(failure) ? attempt : undefined
      if (!unconfirmed) return void showSaveError(failure, mutation)
      // After a sign-in or sign-out, errors count as shown: don't search another user's ledger.
      if (hasShownError(failure)) return undefined
    }
    if (!supportsIdempotencyKeys() && !attempt.hadDuplicate) {
      const stored = await searchDuplicate(mutation)
      if (stored && stored !== 'unknown') {
        unconfirmed = undefined
        // Cached responses may have been fetched before the entry was stored.
        markQueriesStale()
        return { response: undefined }
      }
    }
    return (await confirmRetry(mutation.name)) ? send(mutation, attempt) : undefined
  }

  /** The backend has already stored a different mutation with this key: the user replaces that entry or keeps both. */
  async function replaceOrKeepBoth<Stored, Duplicate>(
    mutation: Mutation<Stored, Duplicate>,
    attempt: Attempt,
  ): Promise<MutationResult<Stored> | undefined> {
    const { key, mutations } = attempt
    const offered = { replace: mutations.some(({ undo }) => undo), both: !mutation.isUnique }
    const needsChoice = addsEntry(mutation) && !overwrites(mutation, mutations)
    const choice = needsChoice ? await chooseReplaceOrKeepBoth(mutation.name, offered) : 'both'
    if (!choice) return undefined
    if (choice === 'replace' && !(await undoStored(mutations, key))) return undefined
    unconfirmed = undefined
    return send(mutation, {
      ...attempt,
      key: randomId(),
      mutations: [mutation as AnyMutation],
      hadDuplicate: false,
    })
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

/** Read from the device's storage, like the token of requests: another window may have signed in as somebody else. */
const signedInUser = () => resolveUserId(getStoredUser())

/** Runs a step before sending. If it fails, shows that nothing was saved and resolves to undefined. */
async function prepare<Result>(step: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await step()
  } catch (failure) {
    console.warn('[Write] 没有读到最新内容:', failure)
    const errorText = isOutcomeUnknown(failure) ? '网络不稳，还没有保存，请重试' : '保存失败，请重试'
    if (!hasShownError(failure)) showSaveError(failure, { errorText })
  }
}

/**
 * Deletes the stored one of several mutations with the same key. To find it, sends each again: the backend repeats the
 * stored one's response, and rejects the others.
 */
async function undoStored(mutations: AnyMutation[], key: string): Promise<boolean> {
  try {
    for (const mutation of mutations) {
      const stored = await mutation.send({ key, ...silentErrors }).catch((failure) => {
        if (!isIdempotencyKeyReused(failure)) throw failure
      })
      if (!stored || !mutation.undo) continue
      await mutation.undo(stored, { key: randomId(), ...silentErrors }).catch(ignoreNotFound)
      return true
    }
  } catch (failure) {
    console.error('[Write] 撤回失败:', failure)
  }
  showInfo('刚才保存的没能撤回，请重试')
  return false
}

/** Deletes entries that were stored together, skipping those that an earlier attempt deleted. */
export async function undoEach(
  entries: { id: string }[],
  context: MutationContext,
  undo: (id: string, context: MutationContext) => Promise<unknown>,
): Promise<void> {
  for (const { id } of entries)
    await undo(id, { ...context, key: `${context.key}-${id}` }).catch(ignoreNotFound)
}

const ignoreNotFound = (failure: unknown) => {
  if (!isNotFound(failure)) throw failure
}
