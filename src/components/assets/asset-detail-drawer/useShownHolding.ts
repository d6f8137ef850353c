import { computed, shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { showDialog, showToast, type DialogOptions } from '@/platform/dialogs'
import { useAsset, type OpenedAsset } from '../useAsset'

interface Choice {
  /** The changed fields of the holding, with their new values. */
  change: Partial<Asset>
  send(id: string, context: MutationContext): Promise<unknown>
  done: string
  icon?: 'success' | 'none'
  /** The toast if the backend refuses without a reason. */
  errorText?: string
  /** Also runs if the drawer was closed meanwhile. */
  onSuccess?(): void
}

/** The holding in the drawer, and the function that saves changes to it as optimistic updates. */
export function useShownHolding() {
  const opened = shallowRef<OpenedAsset>()
  const query = useAsset(() => opened.value)
  const { mutate } = useMutation()
  /** Choices that aren't stored yet, oldest first. */
  const waiting = shallowRef<(Choice & { id: string })[]>([])

  const item = computed(() => {
    const { value: stored } = query.data
    const ofHolding = waiting.value.filter(({ id }) => id === stored?.id)
    return stored && ofHolding.reduce<Asset>((shown, { change }) => ({ ...shown, ...change }), stored)
  })

  /** Sends one choice after the other, so that the last one wins. */
  let queue: Promise<unknown> = Promise.resolve()

  /**
   * Resolves to whether the choice was stored. If not, the drawer shows the stored value again and `mutate` has shown
   * the error.
   */
  function save(choice: Choice): Promise<boolean> {
    const id = item.value?.id
    if (!id) return Promise.resolve(false)
    const pending = { ...choice, id }
    waiting.value = [...waiting.value, pending]
    const saved = queue.then(() => send(pending))
    queue = saved
    return saved
  }

  async function send(choice: Choice & { id: string }): Promise<boolean> {
    const { id, change, done, icon = 'success', errorText = '更新失败' } = choice
    const result = await mutate({
      name: '这项修改',
      errorText,
      send: (context) => choice.send(id, context),
      onSuccess() {
        if (query.data.value?.id === id) query.change((stored) => ({ ...stored, ...change }))
        choice.onSuccess?.()
      },
    })
    waiting.value = waiting.value.filter((each) => each !== choice)
    if (result) showToast({ title: done, icon })
    return Boolean(result)
  }

  /** Asks the user to confirm. Resolves to false if the drawer shows another holding by then. */
  async function confirmForHolding(question: DialogOptions): Promise<boolean> {
    const id = item.value?.id
    const { confirm } = await showDialog(question)
    return confirm && item.value?.id === id
  }

  return { opened, query, item, save, confirmForHolding }
}

export type ShownHolding = ReturnType<typeof useShownHolding>
