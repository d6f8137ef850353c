import { computed } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { useSubmitGuard } from '@/composables/useSubmitGuard'
import { showToast } from '@/platform/dialogs'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { currencyOptions } from '@/utils/currency'
import { getUserSetting, settingsApi } from '@/utils/settings'
import { forgetConvertedFigures } from './convertedFigures'

const settingKey = 'display_main_currency'

/** The currency in which totals are shown, the same on all of the user's devices. */
export function useSummaryCurrency() {
  const user = useUserStore()
  const { isSubmitting, run } = useSubmitGuard()
  const { ask, forget } = useLatest()
  const option = computed(
    () => currencyOptions.find(({ value }) => value === user.mainCurrency) ?? currencyOptions[0]!,
  )

  /** What can't be read leaves the device's choice in force. */
  async function load() {
    try {
      const stored = await ask(getUserSetting(settingKey, { errorDisplay: 'silent' }))
      if (stored === stale) return
      user.setMainCurrency(String(stored?.value || 'CNY'))
    } catch (error) {
      console.warn('[Settings] 读取汇总币种失败:', error)
    }
  }

  /** True when the choice is in force. */
  async function choose(code: string): Promise<boolean> {
    if (code === user.mainCurrency) return true
    const saved = await run(async () => {
      const { mainCurrency: before, token } = user
      user.setMainCurrency(code)
      if (await settingsApi.set(settingKey, code)) {
        // What was asked before the choice may have come meanwhile, or may still come.
        forget()
        user.setMainCurrency(code)
        return true
      }
      if (user.token !== token) return false
      if (user.mainCurrency === code) user.setMainCurrency(before)
      showToast({ title: '设置失败，请重试' })
      return false
    })
    if (!saved) return false
    forgetConvertedFigures()
    analytics.track('main_currency_change', { currency: code })
    return true
  }

  return { option, isSaving: isSubmitting, load, choose }
}
