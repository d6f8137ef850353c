import { showDialog } from '@/platform/dialogs'
import { invalidateQueries } from '@/utils/queryCache'

/**
 * Asks an operator to confirm a write if another operator has made a change meanwhile, and refetches the data that
 * `write` affects. `look` describes that change, or returns undefined if there is none. If `look` fails, continue:
 * the write itself will report an error.
 */
export async function confirmConcurrentChange(
  write: { path: string },
  look: () => Promise<string | undefined>,
): Promise<boolean> {
  const content = await look().catch((failure) => console.warn('[Operator] 核对失败:', failure))
  if (!content) return true
  invalidateQueries(write.path)
  const { confirm } = await showDialog({ title: '刚刚有新的变化', content, cancelText: '再看看' })
  return confirm
}
