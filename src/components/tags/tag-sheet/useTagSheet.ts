import { computed, shallowRef, type ShallowRef } from 'vue'
import { combineQueries } from '@/composables/combineQueries'
import type { QueryResult } from '@/composables/useQuery'
import type { TagSelection } from '@/services/tags/tags'
import { mergeEdits } from '@/utils/mergeEdits'

/** The tags of one subject at a time: what is stored, until the user has chosen. */
export function useTagSheet<Subject, Types, Stored>(
  subject: ShallowRef<Subject | undefined>,
  types: QueryResult<unknown, Types>,
  stored: QueryResult<unknown, Stored>,
  read: (stored: Stored | undefined, types: Types | undefined, subject: Subject | undefined) => TagSelection,
) {
  const selectionStored = () => read(stored.data.value, types.data.value, subject.value)
  const show = shallowRef(false)
  const chosen = shallowRef<TagSelection>()
  /** What was stored when the user began to choose. */
  let before: TagSelection = new Map()
  const selection = computed({
    get: () => chosen.value ?? selectionStored(),
    set(tags) {
      if (!chosen.value) before = selectionStored()
      chosen.value = tags
    },
  })

  const answer = combineQueries({ types, stored })

  function open(opened: Subject) {
    subject.value = opened
    chosen.value = undefined
    // They were asked for with the page, which may be long ago.
    if (types.problem.value) void types.reload()
    show.value = true
  }
  /** The whole choice is written back: types that were left alone keep the value that they have by now. */
  async function catchUp(): Promise<TagSelection> {
    const mine = selection.value
    const former = chosen.value ? before : mine
    // Whoever leaves the sheet meanwhile has opened it for another subject, or for none.
    const { value: about } = subject
    const [known, now] = await Promise.all([types.renew(), stored.renew()])
    const [latest, begun, wanted] = [read(now, known, about), former, mine].map((tags) =>
      Object.fromEntries(tags),
    )
    return new Map(Object.entries(mergeEdits(latest!, begun!, wanted!)))
  }
  /** Nothing is asked any more once the sheet has left the screen. */
  function forget() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, answer, open, catchUp, forget }
}
