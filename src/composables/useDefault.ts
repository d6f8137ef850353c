import { computed, shallowRef, type WritableComputedRef } from 'vue'

/** Equals `follow()`, e.g. the current day, until the user chooses another value. */
export function useDefault<T>(follow: () => T): WritableComputedRef<T> {
  const chosen = shallowRef<T>()
  return computed({
    get: () => chosen.value ?? follow(),
    set: (choice) => (chosen.value = choice),
  })
}
