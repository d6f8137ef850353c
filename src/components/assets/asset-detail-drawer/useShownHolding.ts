import { computed, shallowRef } from 'vue'
import { showDialog, showToast, type DialogOptions } from '@/platform/dialogs'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { serverReason } from '@/utils/toast'

export type ChangeEvent = 'update-alias' | 'update-custom-attrs'

interface SaveWords {
  done: string
  failed?: string
  icon?: 'success' | 'none'
  event?: ChangeEvent
}

/** The holding that a drawer shows, and the one way to change it. */
export function useShownHolding(onChange: (event: ChangeEvent, item: AssetDrawerItem) => void) {
  const item = shallowRef<AssetDrawerItem>()
  const savingId = shallowRef<string>()
  /** Its controls rest meanwhile: another choice would be measured against the old record. */
  const isSaving = computed(() => Boolean(savingId.value) && savingId.value === item.value?.id)

  /**
   * Shows a change once the service took it, and only while the same holding is shown.
   * False when nothing was saved; the user has been told why.
   */
  async function save(
    write: (id: string) => Promise<Partial<AssetDrawerItem>>,
    words: SaveWords,
  ): Promise<boolean> {
    const id = item.value?.id
    if (!id || isSaving.value) return false
    savingId.value = id
    try {
      const change = await write(id)
      if (item.value?.id === id) {
        item.value = { ...item.value, ...change }
        onChange(words.event ?? 'update-custom-attrs', { ...item.value })
      }
      showToast({ title: words.done, icon: words.icon ?? 'success' })
      return true
    } catch (error) {
      showToast({ title: serverReason(error) || (words.failed ?? '更新失败'), duration: 2500 })
      return false
    } finally {
      if (savingId.value === id) savingId.value = undefined
    }
  }

  /** A yes counts only for the holding that was shown when it was asked. */
  async function agrees(question: DialogOptions): Promise<boolean> {
    const id = item.value?.id
    const { confirm } = await showDialog(question)
    return confirm && item.value?.id === id
  }

  return { item, isSaving, save, agrees }
}

export type ShownHolding = ReturnType<typeof useShownHolding>
