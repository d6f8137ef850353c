import { phoneHost } from '@/platform/host'
import { showSuccess, showInfo } from './toast'

export async function copyText(text: string, message = '已复制'): Promise<void> {
  try {
    await phoneHost().copyText(text)
    showSuccess(message)
  } catch {
    showInfo('复制失败')
  }
}
