import { computed, onScopeDispose, shallowRef } from 'vue'
import { isIdempotencyKeyReused, isOutcomeUnknown, silentErrors } from '@/utils/call'
import { getStoredUserId } from '@/utils/credentials'
import { clientErrorToasts } from '@/utils/errorCode'
import { isVersionConflict, retryOnConflict } from '@/utils/ledgerVersion'
import { invalidateQueries, isNotFound, markQueriesStale } from '@/utils/queryCache'
import { randomId } from '@/utils/randomId'
import { isOffline, supportsIdempotencyKeys } from '@/utils/request'
import { showInfo } from '@/utils/toast'
import {
  addsEntry,
  checkWithKeys,
  checkWithoutKeys,
  overwrites,
  relationTo,
  searchDuplicate,
} from './duplicateChecks'
import type { AnyMutation, Attempt, Mutation, MutationContext } from './mutation'
import { chooseReplaceOrKeepBoth, confirmRetry, hasShownError, showSaveError } from './mutationPrompts'
import { useFieldLock } from './useFieldLock'

export type { Mutation, MutationContext }

const stillSaving = '刚才的操作还没有完成，这次没有执行，请稍后再试'

/** Thrown by `send` when the user cancels: nothing is stored, and no message is shown. */
export const declined = Symbol('declined')

/** `response` is undefined if the response was lost, but the entry was found in the ledger. */
export interface MutationResult<Stored> {
  response: Stored | undefined
}

/**
 * A mutation, or a function that builds one from current data. The function runs again if another device has written
 * meanwhile; it returns undefined to cancel, once the user knows why.
 */
type MutationOrBuilder<Stored, Duplicate> =
  Mutation<Stored, Duplicate> | (() => Promise<Mutation<Stored, Duplicate> | undefined>)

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
  /** The draft that is being saved, as text. A repeated tap has the same one, a change to another record doesn't. */
  let savingDraft: string | undefined
  /** The last attempt if it got no response. */
  let unconfirmed: Attempt | undefined
  /** Incremented when the form is reopened or closed, so that the form ignores the outcome of earlier writes. */
  let opening = 0
  onScopeDispose(() => void opening++)

  async function mutate<Stored, Duplicate = unknown>(
    mutationOrBuilder: MutationOrBuilder<Stored, Duplicate>,
  ): Promise<MutationResult<Stored> | undefined> {
    const draft = 'draft' in mutationOrBuilder ? JSON.stringify(mutationOrBuilder.draft) : undefined
    if (isSaving.value) {
      if (draft !== savingDraft) showInfo(stillSaving)
      return undefined
    }
    if (single && isStored.value) return undefined
    isSaving.value = true
    savingDraft = draft
    const owner = getStoredUserId()
    const unlock = single || form ? lockFields() : undefined
    const currentOpening = opening
    try {
      if (await isOffline()) return void showInfo(clientErrorToasts.E901)
      const { mutation, result } = await retryOnConflict(
        async () =>
          typeof mutationOrBuilder === 'function' ? prepare(mutationOrBuilder) : mutationOrBuilder,
        async (mutation, baseVersion) => ({
          mutation,
          result: mutation && (await save(mutation, { baseVersion, owner })),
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
    context: Pick<Attempt, 'baseVersion' | 'owner'>,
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
    return send(mutation, { ...context, key, content, opening, mutations, hadDuplicate })
  }

  async function send<Stored, Duplicate>(
    mutation: Mutation<Stored, Duplicate>,
    attempt: Attempt,
  ): Promise<MutationResult<Stored> | undefined> {
    try {
      const { key, baseVersion, owner } = attempt
      const response = await mutation.send({ key, baseVersion, owner, ...silentErrors })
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

  /**
   * The backend has already stored a different mutation with this key. If both add an entry, the user replaces the
   * earlier one or keeps both.
   */
  async function replaceOrKeepBoth<Stored, Duplicate>(
    mutation: Mutation<Stored, Duplicate>,
    attempt: Attempt,
  ): Promise<MutationResult<Stored> | undefined> {
    const { mutations } = attempt
    const offered = { replace: mutations.some(({ undo }) => undo), both: !mutation.isUnique }
    const needsChoice = addsEntry(mutation) && !overwrites(mutation, mutations)
    const choice = needsChoice ? await chooseReplaceOrKeepBoth(mutation.name, offered) : 'both'
    if (!choice) return undefined
    if (choice === 'replace' && !(await undoStored(attempt))) return undefined
    unconfirmed = undefined
    return send(mutation, {
      ...attempt,
      // The deletion has changed the ledger's version.
      baseVersion: choice === 'replace' ? {} : attempt.baseVersion,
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

/** Runs a step before sending. If it fails, shows that nothing was saved and resolves to undefined. */
async function prepare<Result>(step: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await step()
  } catch (failure) {
    console.warn('[Write] 没有读到最新内容:', failure)
    // Another device has deleted the record: refetch the responses that still contain it.
    if (isNotFound(failure)) invalidateQueries('/')
    const errorText = isOutcomeUnknown(failure) ? '网络不稳，还没有保存，请重试' : '保存失败，请重试'
    if (!hasShownError(failure)) showSaveError(failure, { errorText })
  }
}

/**
 * Deletes the stored one of several mutations with the same key. To find it, sends each again: the backend repeats the
 * stored one's response, and rejects the others.
 */
async function undoStored({ mutations, key, owner }: Attempt): Promise<boolean> {
  try {
    for (const mutation of mutations) {
      const stored = await mutation.send({ key, owner, ...silentErrors }).catch((failure) => {
        if (!isIdempotencyKeyReused(failure)) throw failure
      })
      if (!stored || !mutation.undo) continue
      await mutation.undo(stored, { key: randomId(), owner, ...silentErrors }).catch(ignoreNotFound)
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
