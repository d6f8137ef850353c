import { computed, nextTick, shallowRef } from 'vue'

/**
 * What has to be put right in a form before it can be saved. It is told at its field when the user presses, and the
 * next one not before they press again: a field that is told of takes the cursor, and with it what is typed elsewhere.
 */
export function useFormValidation<Field extends PropertyKey>(
  find: () => { field: Field; text: string } | undefined,
) {
  const problem = computed(find)
  const told = shallowRef<Field>()

  return {
    errorOf: (field: Field) =>
      told.value === field && problem.value?.field === field ? problem.value.text : '',
    /** Once the user pressed. Told anew each time, as the field may be out of sight by now. */
    showFirstError(): boolean {
      told.value = undefined
      void nextTick(() => (told.value = problem.value?.field))
      return problem.value !== undefined
    },
    clearError: () => void (told.value = undefined),
  }
}
