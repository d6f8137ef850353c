import { computed, shallowRef, type ShallowRef } from 'vue'
import { joinAnswers } from '@/composables/joinAnswers'
import type { DrawnAnswer } from '@/composables/useAnswer'
import type { TagSelection } from '@/services/tags/tags'

/** The tags of one subject at a time: what is stored, until the user has chosen. */
export function useTagSheet<Subject>(
  subject: ShallowRef<Subject | undefined>,
  types: DrawnAnswer<unknown>,
  stored: DrawnAnswer<unknown>,
  selectionStored: () => TagSelection,
) {
  const show = shallowRef(false)
  const chosen = shallowRef<TagSelection>()
  const selection = computed({
    get: () => chosen.value ?? selectionStored(),
    set: (tags) => (chosen.value = tags),
  })

  const both = joinAnswers({ types, stored })
  const answer: DrawnAnswer<unknown> = {
    ...both,
    // The whole choice is written back: it must not begin with an older one.
    data: computed(() => (chosen.value || !stored.isAsking.value ? both.data.value : undefined)),
  }

  function open(opened: Subject) {
    subject.value = opened
    chosen.value = undefined
    show.value = true
  }
  /** Nothing is asked any more once the sheet has left the screen. */
  function forget() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, answer, open, forget }
}
