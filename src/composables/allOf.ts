import { computed } from 'vue'
import type { AnswerState, DrawnAnswer } from '@/composables/useAnswer'

type Known<Answers> = {
  [Name in keyof Answers]: Answers[Name] extends DrawnAnswer<infer Data> ? Data : never
}

/** Several answers as one: there once each of them is, and failed as soon as one is. Another try asks for what is missing. */
export function allOf<Answers extends Record<string, DrawnAnswer<unknown>>>(
  answers: Answers,
): DrawnAnswer<Known<Answers>> {
  const all = Object.values(answers)
  const failed = computed(() => all.find(({ state }) => state.value === 'failed'))
  const data = computed(() => {
    if (all.some((answer) => answer.data.value === undefined)) return undefined
    const known = Object.entries(answers).map(([name, answer]) => [name, answer.data.value])
    return Object.fromEntries(known) as Known<Answers>
  })
  return {
    data,
    state: computed<AnswerState>(() => {
      if (data.value) return 'ready'
      return failed.value ? 'failed' : 'waiting'
    }),
    problem: computed(() => failed.value?.problem.value ?? ''),
    isAsking: computed(() => all.some(({ isAsking }) => isAsking.value)),
    async reload() {
      const missing = all.filter((answer) => answer.data.value === undefined)
      return (await Promise.all(missing.map((answer) => answer.reload()))).every(Boolean)
    },
  }
}
