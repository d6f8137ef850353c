import { showToast } from '@/platform/dialogs'
import type { SameDayDuplicate } from '@/records/trades'
import { isUnanswered } from '@/utils/toast'
import { confirmDuplicate } from './messages'

/** Keeps an entry from being booked twice, also when the answer to its first try was lost. */
export function useDuplicateCheck() {
  let isUnsure = false

  /**
   * True when `isNew` says so. A check that can't be made stands in the way only of a second try, whose
   * first may be in the books.
   */
  async function passes(isNew: () => Promise<boolean>): Promise<boolean> {
    try {
      return await isNew()
    } catch (error) {
      console.error('提交前重复检测失败:', error)
      if (isUnsure) showToast({ title: '网络不稳，还无法核对上次是否已记上，请稍后再试', duration: 3000 })
      return !isUnsure
    }
  }

  return {
    /** An earlier try got no answer. */
    mayBeStored: () => isUnsure,
    passes,
    passesSameDay: (find: () => Promise<SameDayDuplicate | null>) =>
      passes(async () => {
        const duplicate = await find()
        return !duplicate || confirmDuplicate(duplicate)
      }),
    /** After a write that failed. */
    remember(error: unknown) {
      isUnsure ||= isUnanswered(error)
    },
  }
}
