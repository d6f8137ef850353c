import { computed, shallowRef, type ShallowRef } from 'vue'
import { combineQueries } from '@/composables/combineQueries'
import type { QueryResult } from '@/composables/useQuery'
import type { TagSelection } from '@/services/tags/tags'
import { mergeEdits } from '@/utils/mergeEdits'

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
    // The types were loaded with the page: retry if that failed.
    if (types.problem.value) void types.reload()
    show.value = true
  }
  /**
   * Merges the user's changes into the latest stored tags. Saving replaces the tags of all types, and another device
   * may have changed some of them.
   */
  async function mergeLatest(): Promise<TagSelection> {
    const edited = selection.value
    const former = chosen.value ? before : edited
    // Read the subject before waiting, as the sheet may be opened for another one meanwhile.
    const { value: about } = subject
    const [tagTypes, now] = await Promise.all([types.renew(), stored.renew()])
    const [latest, initial, changed] = [read(now, tagTypes, about), former, edited].map((tags) =>
      Object.fromEntries(tags),
    )
    return new Map(Object.entries(mergeEdits(latest!, initial!, changed!)))
  }
  /** Ends the queries after the closing animation. */
  function onHidden() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, query, open, mergeLatest, onHidden }
}
