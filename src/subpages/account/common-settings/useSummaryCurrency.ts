import { computed, watch } from 'vue'
import { useSettingChoices } from '@/composables/useSettingChoices'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { currencyOptions } from '@/utils/currency'

const settingKey = 'display_main_currency'

/** The user's display currency for totals, which all of their devices share. */
export function useSummaryCurrency() {
  const user = useUserStore()
  const { settings, valueOf, choose: store } = useSettingChoices()
  const option = computed(
    () => currencyOptions.find(({ value }) => value === user.mainCurrency) ?? currencyOptions[0]!,
  )

  // Undefined if the settings couldn't be loaded: keep this device's value.
  const storedCurrency = () => valueOf(settingKey) ?? (settings.data.value && 'CNY')
  watch(storedCurrency, (code) => code !== undefined && user.setMainCurrency(String(code)), {
    immediate: true,
    flush: 'sync',
  })

  /** Resolves to whether the currency was saved. */
  async function choose(code: string): Promise<boolean> {
    const before = user.mainCurrency
    if (code === before) return true
    return store(settingKey, code, {
      errorText: '设置失败，请重试',
      onSuccess: () => analytics.track('main_currency_change', { currency: code }),
      onRefused: () => user.setMainCurrency(String(storedCurrency() ?? before)),
    })
  }

  return { option, choose }
}
