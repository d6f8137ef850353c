import { showDialog } from '@/platform/dialogs'
import { invalidateQueries } from '@/utils/queryCache'

/**
 * Operators share their work: before one writes over what another did meanwhile, they are told of it. `look` says what
 * that was, if anything; where it can't, the write itself tells what is wrong. The pages below then show what `write`
 * would have changed as it is now.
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
