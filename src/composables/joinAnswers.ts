import { computed } from 'vue'
import type { DrawnAnswer } from './useAnswer'

type DataOf<Answer> = Answer extends DrawnAnswer<infer Data> ? Data : never

/** Several answers as one, for what needs them all: it is there once each of them is. */
export function joinAnswers<Answers extends Record<string, DrawnAnswer<unknown>>>(answers: Answers) {
  type Joined = { [Name in keyof Answers]: DataOf<Answers[Name]> }
  const all = Object.values(answers)
  const failed = computed(() => all.find(({ data, problem }) => data.value === undefined && problem.value))
  return {
    data: computed(() => {
      const found = Object.entries(answers).map(([name, { data }]) => [name, data.value] as const)
      return found.every(([, data]) => data !== undefined) ? (Object.fromEntries(found) as Joined) : undefined
    }),
    problem: computed(() => failed.value?.problem.value ?? ''),
    isAsking: computed(() => (failed.value ? [failed.value] : all).some(({ isAsking }) => isAsking.value)),
    reload: () => Promise.all(all.map((answer) => answer.reload())),
  }
}
