import { showDialog } from '@/platform/dialogs'
import { phoneHost } from '@/platform/host'
import { openHelp } from '@/services/help/helpUrl'
import { isStoreAddress } from '@/utils/webAddress'

/** Opens the first app store address that the phone can open. If there is none, explains how to update the app. */
export async function openStore(addresses: (string | undefined)[]): Promise<void> {
  for (const address of addresses) {
    if (!isStoreAddress(address)) continue
    try {
      return await phoneHost().openAddress(address)
    } catch (error) {
      console.warn('[App store] 打开地址失败:', error)
    }
  }
  const { confirm: wantsHelp } = await showDialog({
    title: '自动跳转失败',
    content: '没能自动打开应用商店。可查看《如何更新》文档，按步骤在应用市场搜索更新，或从官网下载安装包。',
    cancelText: '我知道了',
    confirmText: '查看如何更新',
  })
  if (wantsHelp) openHelp('/docs/guide/update', '如何更新')
}
