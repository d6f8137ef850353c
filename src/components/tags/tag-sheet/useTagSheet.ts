import { computed, shallowRef, type ShallowRef } from 'vue'
import { combineQueries } from '@/composables/combineQueries'
import type { QueryResult } from '@/composables/useQuery'
import type { TagSelection } from '@/services/tags/tags'
import { trackEdits, type TrackedEdits } from '@/utils/mergeEdits'

/** The state of a tag sheet: the tags of `subject`, e.g. a portfolio, as stored or as changed by the user. */
export function useTagSheet<Subject, Types, Stored>(
  subject: ShallowRef<Subject | undefined>,
  types: QueryResult<unknown, Types>,
  stored: QueryResult<unknown, Stored>,
  fetchStored: (subject: Subject) => Promise<Stored>,
  read: (stored: Stored | undefined, types: Types | undefined, subject: Subject | undefined) => TagSelection,
) {
  const selectionStored = () => read(stored.data.value, types.data.value, subject.value)
  const show = shallowRef(false)
  const chosen = shallowRef<TagSelection>()
  let edits: TrackedEdits<Record<string, string>> | undefined
  const selection = computed({
    get: () => chosen.value ?? selectionStored(),
    set(tags) {
      if (!chosen.value) edits = trackEdits(Object.fromEntries(selectionStored()))
      chosen.value = tags
    },
  })

  const query = combineQueries({ types, stored })

  function open(opened: Subject) {
    subject.value = opened
    chosen.value = undefined
    edits = undefined
    // The types were loaded with the page: retry if that failed.
    if (types.problem.value) void types.reload()
    show.value = true
  }
  /**
   * Call it when the user saves. The returned function merges the user's changes into the latest tags, as saving
   * replaces the tags of all types. After a conflict it runs again, when the sheet may already show another subject.
   */
  function prepareMerge(): () => Promise<TagSelection> {
    const about = subject.value!
    const opened = edits
    let edited = chosen.value
    return async () => {
      const [tagTypes, now] = await Promise.all([types.renew(), fetchStored(about)])
      const latest = read(now, tagTypes, about)
      if (!opened || !edited) return latest
      const merged = opened.mergeForSaving(Object.fromEntries(latest), Object.fromEntries(edited))
      edited = new Map(Object.entries(merged))
      if (edits === opened) chosen.value = edited
      return edited
    }
  }
  /** Ends the queries after the closing animation. */
  function onHidden() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, query, open, prepareMerge, onHidden }
}
