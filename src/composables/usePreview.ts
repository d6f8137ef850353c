import { onScopeDispose, shallowRef } from 'vue'
import { showToast } from '@/platform/dialogs'
import { serverReason } from '@/utils/toast'

/** What the user confirms: the data to be saved, and the result that the backend calculated for it. */
export interface PreviewData<Draft, Result> {
  readonly draft: Draft
  readonly result: Result
}

/**
 * Shows an entry before it is saved. Waits for requests that still fill in the form, then freezes its data: the
 * preview, the checks and the request all use `shown.value.draft`, whatever is typed meanwhile.
 */
export function usePreview<Draft, Result>(options: {
  /** Resolves when no request that fills in the form is in flight. */
  settled?(): Promise<unknown>
  /** The current form data. Undefined if the form is invalid; the user has been told why. */
  draft(): Draft | undefined | Promise<Draft | undefined>
  calculate(draft: Draft): Promise<Result>
}) {
  const shown = shallowRef<PreviewData<Draft, Result>>()
  const isOpen = shallowRef(false)
  const isFetching = shallowRef(false)
  /** Incremented to ignore a preview that is still being calculated. */
  let opening = 0
  function reset() {
    opening += 1
    isFetching.value = false
  }
  onScopeDispose(reset)

  async function open(): Promise<void> {
    if (isFetching.value) return
    const current = opening
    isFetching.value = true
    try {
      await options.settled?.()
      const filled = await options.draft()
      if (filled === undefined || current !== opening) return
      const draft = freeze(JSON.parse(JSON.stringify(filled)) as Draft)
      const result = await options.calculate(draft)
      if (current !== opening) return
      shown.value = { draft, result }
      isOpen.value = true
    } catch (failure) {
      console.error('[Preview]', failure)
      if (current === opening) showToast({ title: serverReason(failure) || '预览失败，请重试' })
    } finally {
      if (current === opening) isFetching.value = false
    }
  }

  return {
    shown,
    isOpen,
    isFetching,
    open,
    /** Call it when the form closes, or opens for another entry. */
    reset,
  }
}

function freeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(freeze)
  return value
}
