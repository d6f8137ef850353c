import { phoneHost } from '@/platform/host'
import { showSuccess, showInfo } from './toast'

/** Puts a text where the user can paste it from, and says so. */
export async function copyText(text: string, told = '已复制'): Promise<void> {
  try {
    await phoneHost().copyText(text)
    showSuccess(told)
  } catch {
    showInfo('复制失败')
  }
}
