import { computed, watch } from 'vue'
import { useSettingChoices } from '@/composables/useSettingChoices'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { currencyOptions } from '@/utils/currency'

const settingKey = 'display_main_currency'

/** The currency in which totals are shown, the same on all of the user's devices. */
export function useSummaryCurrency() {
  const user = useUserStore()
  const { settings, valueOf, choose: store } = useSettingChoices()
  const option = computed(
    () => currencyOptions.find(({ value }) => value === user.mainCurrency) ?? currencyOptions[0]!,
  )

  // What can't be read leaves the device's choice in force.
  const told = () => valueOf(settingKey) ?? (settings.data.value && 'CNY')
  watch(told, (code) => code !== undefined && user.setMainCurrency(String(code)), {
    immediate: true,
    flush: 'sync',
  })

  /** True when the choice is in force. */
  async function choose(code: string): Promise<boolean> {
    const before = user.mainCurrency
    if (code === before) return true
    return store(settingKey, code, {
      refused: '设置失败，请重试',
      onSuccess: () => analytics.track('main_currency_change', { currency: code }),
      onRefused: () => user.setMainCurrency(String(told() ?? before)),
    })
  }

  return { option, choose }
}
