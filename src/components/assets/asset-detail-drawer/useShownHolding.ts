import { computed, shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { showDialog, showToast, type DialogOptions } from '@/platform/dialogs'
import { useAsset, type OpenedAsset } from '../useAsset'

interface Choice {
  /** What it makes of the record. */
  change: Partial<Asset>
  send(id: string, context: MutationContext): Promise<unknown>
  done: string
  icon?: 'success' | 'none'
  /** Said when the backend refuses without a reason. */
  refused?: string
  /** What is to happen also when the drawer was left meanwhile. */
  onSuccess?(): void
}

/** The holding that a drawer shows, and the one way to change it: a choice is in force at once. */
export function useShownHolding() {
  const opened = shallowRef<OpenedAsset>()
  const answer = useAsset(() => opened.value)
  const { mutate } = useMutation()
  /** Chosen and not taken by the backend yet, the latest last. */
  const waiting = shallowRef<(Choice & { id: string })[]>([])

  const item = computed(() => {
    const { value: stored } = answer.data
    const own = waiting.value.filter(({ id }) => id === stored?.id)
    return stored && own.reduce<Asset>((shown, { change }) => ({ ...shown, ...change }), stored)
  })

  /** Saves follow one another, so that the backend ends with what was chosen last. */
  let queue: Promise<unknown> = Promise.resolve()

  /** True once the choice is stored; a refused one gives way to what is, and the user has been told. */
  function save(choice: Choice): Promise<boolean> {
    const id = item.value?.id
    if (!id) return Promise.resolve(false)
    const mine = { ...choice, id }
    waiting.value = [...waiting.value, mine]
    const saved = queue.then(() => send(mine))
    queue = saved
    return saved
  }

  async function send(choice: Choice & { id: string }): Promise<boolean> {
    const { id, change, done, icon = 'success', refused = '更新失败' } = choice
    const written = await mutate({
      name: '这项修改',
      refused,
      send: (context) => choice.send(id, context),
      onSuccess() {
        if (answer.data.value?.id === id) answer.change((stored) => ({ ...stored, ...change }))
        choice.onSuccess?.()
      },
    })
    waiting.value = waiting.value.filter((each) => each !== choice)
    if (written) showToast({ title: done, icon })
    return Boolean(written)
  }

  /** A yes counts only for the holding that was shown when it was asked. */
  async function agrees(question: DialogOptions): Promise<boolean> {
    const id = item.value?.id
    const { confirm } = await showDialog(question)
    return confirm && item.value?.id === id
  }

  return { opened, answer, item, save, agrees }
}

export type ShownHolding = ReturnType<typeof useShownHolding>
