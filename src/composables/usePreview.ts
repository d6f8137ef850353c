import { onScopeDispose, shallowRef } from 'vue'
import { showToast } from '@/platform/dialogs'
import { serverReason } from '@/utils/toast'

/** What the user sees before confirming: the draft as it will be written, and what comes of it. */
export interface Shown<Draft, Result> {
  readonly draft: Draft
  readonly result: Result
}

/**
 * The look at an entry before it is written. It waits for the look-ups that still fill the form, then freezes the
 * draft: sheet, checks and payload read `shown.value.draft`, whatever is typed meanwhile.
 */
export function usePreview<Draft, Result>(options: {
  /** Once no look-up is on its way any more. */
  settled?(): Promise<unknown>
  /** The form as it stands; nothing when the user must put something right first, and has been told. */
  draft(): Draft | undefined | Promise<Draft | undefined>
  ask(draft: Draft): Promise<Result>
}) {
  const shown = shallowRef<Shown<Draft, Result>>()
  const isOpen = shallowRef(false)
  const isFetching = shallowRef(false)
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function open(): Promise<void> {
    if (isFetching.value) return
    isFetching.value = true
    try {
      await options.settled?.()
      const filled = await options.draft()
      if (filled === undefined || isLeft) return
      const draft = freeze(JSON.parse(JSON.stringify(filled)) as Draft)
      const result = await options.ask(draft)
      if (isLeft) return
      shown.value = { draft, result }
      isOpen.value = true
    } catch (failure) {
      console.error('[Preview]', failure)
      if (!isLeft) showToast({ title: serverReason(failure) || '预览失败，请重试' })
    } finally {
      isFetching.value = false
    }
  }

  return { shown, isOpen, isFetching, open }
}

function freeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(freeze)
  return value
}
