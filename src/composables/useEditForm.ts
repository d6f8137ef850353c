import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { deepCopy, mergeEdits, type LinkedFields } from '@/utils/mergeEdits'
import type { QueryResult } from './useQuery'

/**
 * A stored record while it is changed: what is stored fills the form, and news of it every field that was left alone.
 * Whoever saves catches up first, so that nothing goes back over what others have changed. Where the answer has no
 * question, the form is that of a new record.
 */
export function useEditForm<Stored, Form extends object>(
  answer: QueryResult<unknown, Stored>,
  read: (stored: Stored) => Form,
  empty: Form,
  together?: LinkedFields<Form>,
) {
  const form = ref(empty) as Ref<Form>
  /** As it is stored, as far as is known. */
  const stored = shallowRef<Form>()
  function take(known: Stored | undefined) {
    if (known === undefined) return
    const news = read(known)
    // A copy: what is changed in a list must not change what it is compared with.
    form.value = deepCopy(stored.value ? mergeEdits(news, stored.value, form.value, together) : news)
    stored.value = news
  }
  watch(answer.data, take, { immediate: true, flush: 'sync' })
  return {
    form,
    stored,
    /** For who draws it. */
    filled: {
      ...answer,
      data: computed(() => (stored.value || answer.state.value === 'idle' ? form.value : undefined)),
    },
    /** The form with what is stored by now; rejects when nobody can tell. */
    async mergeLatest(): Promise<Form> {
      // By hand, too: nobody watches any more where the page was left meanwhile.
      if (answer.state.value !== 'idle') take(await answer.renew())
      return form.value
    },
  }
}
