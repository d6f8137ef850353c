import { readonly, shallowRef } from 'vue'

/** Keeps a save from running twice: a second call while the first runs does nothing and returns nothing. */
export function useSubmitGuard() {
  const isSubmitting = shallowRef(false)

  async function run<T>(save: () => Promise<T> | T): Promise<T | undefined> {
    if (isSubmitting.value) return undefined
    isSubmitting.value = true
    try {
      return await save()
    } finally {
      isSubmitting.value = false
    }
  }

  return { isSubmitting: readonly(isSubmitting), run }
}
