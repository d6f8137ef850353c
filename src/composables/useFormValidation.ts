import { computed, nextTick, shallowRef } from 'vue'

/**
 * Shows the first invalid field of a form when the user tries to save. The next error appears only at the next
 * attempt: an error moves the focus to its field, so it would interrupt typing elsewhere.
 */
export function useFormValidation<Field extends PropertyKey>(
  find: () => { field: Field; text: string } | undefined,
) {
  const problem = computed(find)
  const reportedField = shallowRef<Field>()

  return {
    errorOf: (field: Field) =>
      reportedField.value === field && problem.value?.field === field ? problem.value.text : '',
    /** Call this when the user tries to save. Resets the error first, so that its field scrolls into view again. */
    showFirstError(): boolean {
      reportedField.value = undefined
      void nextTick(() => (reportedField.value = problem.value?.field))
      return problem.value !== undefined
    },
    clearError: () => void (reportedField.value = undefined),
  }
}
