import { saveSetting } from '@/api/account'
import { showDialog } from '@/platform/dialogs'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { storage } from '@/utils/storage'

/** Asks whether to show the only portfolio instead of the list, until the user has agreed once on this device. */
export async function confirmSinglePortfolioMode(): Promise<boolean> {
  if (storage.get('single_portfolio_mode_hint_shown')) return true
  const { confirm } = await showDialog({
    title: '单组合模式',
    content:
      '组合数等于 1 时，组合页直接展示组合详情。组合数超过 1 个时将自动切换回组合列表模式，并关闭该开关。如需关闭此模式，可在组合页右上角「设置 → 显示设置」中随时操作。',
    confirmText: '开启',
    cancelText: '再想想',
  })
  if (confirm) storage.keep('single_portfolio_mode_hint_shown', true)
  return confirm
}

/** Called when a second portfolio is added. */
export function leaveSinglePortfolioMode(): void {
  useUserStore().setSinglePortfolioMode(false)
  // Errors aren't shown, as the user didn't request this.
  const body = { key: 'single_portfolio_mode', value: false }
  call(saveSetting, { body }, { errorDisplay: 'silent' }).catch(() => {})
}
