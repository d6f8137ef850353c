import { computed, shallowRef, type ShallowRef } from 'vue'
import { combineQueries } from '@/composables/combineQueries'
import type { QueryResult } from '@/composables/useQuery'
import type { TagSelection } from '@/services/tags/tags'

/** The state of a tag sheet: the tags of `subject`, e.g. a portfolio, as stored or as changed by the user. */
export function useTagSheet<Subject, Types, Stored>(
  subject: ShallowRef<Subject | undefined>,
  types: QueryResult<unknown, Types>,
  stored: QueryResult<unknown, Stored>,
  read: (stored: Stored | undefined, types: Types | undefined, subject: Subject | undefined) => TagSelection,
) {
  const selectionStored = () => read(stored.data.value, types.data.value, subject.value)
  const show = shallowRef(false)
  const chosen = shallowRef<TagSelection>()
  /** The stored tags when the user made the first change. */
  let before: TagSelection = new Map()
  /**
   * The types whose tag the user had changed when saving. If the response was lost, the change may be stored, so the
   * user's next choice always applies, even the former one.
   */
  let sent = new Set<string>()
  const selection = computed({
    get: () => chosen.value ?? selectionStored(),
    set(tags) {
      if (!chosen.value) before = selectionStored()
      chosen.value = tags
    },
  })

  const query = combineQueries({ types, stored })

  function open(opened: Subject) {
    subject.value = opened
    chosen.value = undefined
    sent = new Set()
    // The types were loaded with the page: retry if that failed.
    if (types.problem.value) void types.reload()
    show.value = true
  }
  /**
   * Merges the user's changes into the latest stored tags. Saving replaces the tags of all types, and another device
   * may have changed some of them.
   */
  async function mergeLatest(): Promise<TagSelection> {
    const edited = chosen.value ?? new Map<string, string>()
    if (chosen.value) {
      for (const type of [...before.keys(), ...edited.keys()])
        if (edited.get(type) !== before.get(type)) sent.add(type)
    }
    // Read these before waiting, as the sheet may be opened for another subject meanwhile.
    const changed = sent
    const { value: about } = subject
    const [tagTypes, now] = await Promise.all([types.renew(), stored.renew()])
    const kept = [...read(now, tagTypes, about)].filter(([type]) => !changed.has(type))
    return new Map([...kept, ...[...edited].filter(([type]) => changed.has(type))])
  }
  /** Ends the queries after the closing animation. */
  function onHidden() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, query, open, mergeLatest, onHidden }
}
