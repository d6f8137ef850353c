import { computed, shallowRef, type ShallowRef } from 'vue'
import { joinAnswers } from '@/composables/joinAnswers'
import type { ShownAnswer } from '@/composables/useAnswer'
import type { TagSelection } from '@/services/tags/tags'
import { ontoLatest } from '@/utils/ontoLatest'

/** The tags of one subject at a time: what is stored, until the user has chosen. */
export function useTagSheet<Subject, Types, Stored>(
  subject: ShallowRef<Subject | undefined>,
  types: ShownAnswer<unknown, Types>,
  stored: ShownAnswer<unknown, Stored>,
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

  const answer = joinAnswers({ types, stored })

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
    return new Map(Object.entries(ontoLatest(latest!, begun!, wanted!)))
  }
  /** Nothing is asked any more once the sheet has left the screen. */
  function forget() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, answer, open, catchUp, forget }
}
