import { computed } from 'vue'
import type { AnswerState, DrawnAnswer } from './useAnswer'

type DataOf<Answer> = Answer extends DrawnAnswer<infer Data> ? Data : never

/** Several answers as one, for what needs them all. It is there once each of them is; another try asks for the rest. */
export function joinAnswers<Answers extends Record<string, DrawnAnswer<unknown>>>(answers: Answers) {
  type Joined = { [Name in keyof Answers]: DataOf<Answers[Name]> }
  const all = Object.values(answers)
  const missing = computed(() => all.filter(({ data }) => data.value === undefined))
  const failed = computed(() =>
    missing.value.find(({ problem, isAsking }) => problem.value && !isAsking.value),
  )
  return {
    data: computed(() => {
      if (missing.value.length) return undefined
      const found = Object.entries(answers).map(([name, { data }]) => [name, data.value])
      return Object.fromEntries(found) as Joined
    }),
    state: computed<AnswerState>(() => {
      if (!missing.value.length) return 'ready'
      return failed.value ? 'failed' : 'waiting'
    }),
    problem: computed(() => failed.value?.problem.value ?? ''),
    isAsking: computed(() => !failed.value && all.some(({ isAsking }) => isAsking.value)),
    reload: async () => (await Promise.all(missing.value.map((answer) => answer.reload()))).every(Boolean),
  }
}
