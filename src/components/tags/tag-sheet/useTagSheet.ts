import { computed, shallowRef, type ShallowRef } from 'vue'
import type { ShownAnswer } from '@/composables/useAnswer'
import type { TagSelection } from '@/services/tags/tags'

/** The tags of one subject at a time: what is stored, until the user has chosen. */
export function useTagSheet<Subject>(
  subject: ShallowRef<Subject | undefined>,
  types: ShownAnswer<unknown, unknown>,
  stored: ShownAnswer<unknown, unknown>,
  selectionStored: () => TagSelection,
) {
  const show = shallowRef(false)
  const chosen = shallowRef<TagSelection>()
  const selection = computed({
    get: () => chosen.value ?? selectionStored(),
    set: (tags) => (chosen.value = tags),
  })

  const answers = [types, stored]
  const state = computed(() => {
    if (answers.some((answer) => answer.state.value === 'failed')) return 'failed'
    // The whole choice is written back: it must not begin with an older one.
    const isOld = !chosen.value && stored.isAsking.value
    return !isOld && answers.every((answer) => answer.data.value) ? 'ready' : 'waiting'
  })
  const problem = computed(() => types.problem.value || stored.problem.value)
  const retry = () => answers.forEach((answer) => answer.data.value ?? answer.reload())

  function open(opened: Subject) {
    subject.value = opened
    chosen.value = undefined
    show.value = true
  }
  /** Nothing is asked any more once the sheet has left the screen. */
  function forget() {
    if (!show.value) subject.value = undefined
  }
  return { show, selection, state, problem, retry, open, forget }
}
