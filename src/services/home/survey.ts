import type { Survey, SurveyAnswer, SurveyQuestion } from '@/api/home'

/** The user's answer to a question. */
export interface SurveyEntry {
  optionIds: string[]
  /** A free text, or a text added to an option. */
  text: string
}
export type SurveyEntries = Record<string, SurveyEntry>

const supportedTypes = ['single_choice', 'multi_choice', 'text']
const bySortOrder = (one: { sort_order?: number }, other: { sort_order?: number }) =>
  (one.sort_order ?? 0) - (other.sort_order ?? 0)

export const questionsOf = ({ questions = [] }: Survey): SurveyQuestion[] =>
  questions
    .toSorted(bySortOrder)
    .map((question) => ({ ...question, options: question.options?.toSorted(bySortOrder) }))

/** Whether a selected option asks for a text. */
export const asksForWords = ({ options = [] }: SurveyQuestion, { optionIds }: SurveyEntry) =>
  options.some(({ id, allow_custom }) => allow_custom && optionIds.includes(id))

/** The message for the first required question without an answer. Questions of an unknown type are skipped. */
export function missingAnswer(questions: SurveyQuestion[], entries: SurveyEntries): string {
  for (const { id, title, required, question_type } of questions) {
    if (!required || !supportedTypes.includes(question_type)) continue
    const { optionIds, text } = entries[id]!
    if (question_type === 'text' && !text.trim()) return `请填写：${title}`
    if (question_type !== 'text' && !optionIds.length) return `请选择：${title}`
  }
  return ''
}

export const surveyAnswers = (questions: SurveyQuestion[], entries: SurveyEntries): SurveyAnswer[] =>
  questions.map((question) => {
    const { id, question_type } = question
    const entry = entries[id]!
    if (question_type === 'text') return { question_id: id, text_content: entry.text }
    const words = asksForWords(question, entry) ? entry.text.trim() : ''
    return { question_id: id, option_ids: entry.optionIds, ...(words && { text_content: words }) }
  })
