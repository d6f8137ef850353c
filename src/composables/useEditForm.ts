import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { deepCopy, trackEdits, type LinkedFields, type TrackedEdits } from '@/utils/mergeEdits'
import type { QueryResult } from './useQuery'

/**
 * The form for editing a stored record. Newer data from the backend updates the fields that the user hasn't changed.
 * Call `mergeLatest` before saving, so that changes by other devices aren't overwritten. If the query's parameters
 * are undefined, the form creates a new record.
 */
export function useEditForm<Stored, Form extends object>(
  query: QueryResult<unknown, Stored>,
  read: (stored: Stored) => Form,
  empty: Form,
  together?: LinkedFields<Form>,
) {
  const form = ref(empty) as Ref<Form>
  /** The stored values, as last received. */
  const stored = shallowRef<Form>()
  let edits: TrackedEdits<Form> | undefined
  function fillFrom(record: Stored | undefined) {
    if (record === undefined) return
    const latest = read(record)
    // A copy, so that editing a list in the form doesn't change the stored values.
    form.value = edits ? edits.merge(latest, form.value) : deepCopy(latest)
    edits ??= trackEdits(latest, together)
    stored.value = latest
  }
  watch(query.data, fillFrom, { immediate: true, flush: 'sync' })
  return {
    form,
    stored,
    /** The query with the form as its data, for `QueryView`. */
    filled: {
      ...query,
      data: computed(() => (stored.value || query.state.value === 'idle' ? form.value : undefined)),
    },
    /** Fetches the current record and merges it into the form. Rejects if the request fails. */
    async mergeLatest(): Promise<Form> {
      // Fill the form here, too: the watcher above has stopped if the page was closed meanwhile.
      if (query.state.value !== 'idle') fillFrom(await query.renew())
      if (edits) form.value = edits.mergeForSaving(stored.value!, form.value)
      return form.value
    },
  }
}
