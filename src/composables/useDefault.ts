import { computed, shallowRef, type WritableComputedRef } from 'vue'

/** What is on screen until its user chooses something else; it moves on with what it follows, such as the day. */
export function useDefault<T>(follow: () => T): WritableComputedRef<T> {
  const chosen = shallowRef<T>()
  return computed({
    get: () => chosen.value ?? follow(),
    set: (choice) => (chosen.value = choice),
  })
}
