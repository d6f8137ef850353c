import { showDialog } from '@/platform/dialogs'

/**
 * Operators share their work: before one writes over what another did meanwhile, they are told of it. `look` says what
 * that was, if anything; where it can't, the write itself tells what is wrong.
 */
export async function agreesAfterAll(look: () => Promise<string | undefined>): Promise<boolean> {
  const content = await look().catch((failure) => console.warn('[Operator] 核对失败:', failure))
  if (!content) return true
  const { confirm } = await showDialog({ title: '刚刚有新的变化', content, cancelText: '再看看' })
  return confirm
}
