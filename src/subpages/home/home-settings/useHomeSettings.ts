import { computed } from 'vue'
import { sendHomeChoices, useHomeChoices } from '@/components/home/useHomeChoices'
import { useHomeStats } from '@/components/home/useHomeStats'
import { usePinnedCharts } from '@/components/home/usePinnedCharts'
import { onHide, onUnload } from '@/platform/pageLifecycle'
import {
  currentHomeLayoutVersion,
  homeSettingKeys,
  isHomeModuleVisible,
  rearrangeModules,
  sortHomeModules,
  type HomeModule,
} from '@/services/home/homeLayout'
import { readCardSettings, readLayout, type HomeCardSettings } from '@/services/home/homeSettings'
import { useFilledModules } from './useFilledModules'

/**
 * The settings of the home tab. They apply on this device at once and are saved in the backend when the page closes.
 */
export function useHomeSettings() {
  const { settings, choose } = useHomeChoices()
  const send = () => void sendHomeChoices()
  onHide(send)
  onUnload(send)

  const layout = computed(() => readLayout(settings.value))
  const card = computed(() => readCardSettings(settings.value))
  const { isFilled, isKnown } = useFilledModules()
  const modules = computed(() => sortHomeModules(layout.value.order).filter(isFilled))
  const isVisible = (module: HomeModule) => isHomeModuleVisible(module, layout.value.visibility)

  function rearrange(rearranged: HomeModule[]) {
    const keys = rearranged.map((module) => module.key)
    choose('home_module_order', rearrangeModules(layout.value.order, keys))
    choose('home_module_layout_version', currentHomeLayoutVersion)
  }
  const setVisible = (module: HomeModule, on: boolean) =>
    choose('home_module_visibility', { ...layout.value.visibility, [module.key]: on })
  const setCard = <Field extends keyof HomeCardSettings>(field: Field, value: HomeCardSettings[Field]) =>
    choose(homeSettingKeys[field], value)

  // Some settings are only useful to users with debts or deposits.
  const { data: stats } = useHomeStats()
  const hasDebts = computed(() => typeof stats.value?.net_worth === 'number')
  const hasDepositInterest = computed(() => Boolean(stats.value?.hasDepositInterest))

  const pinned = usePinnedCharts(
    () => settings.value.pinnedCharts,
    (charts) => choose('home_pinned_charts', charts),
  )

  return {
    modules,
    isKnown,
    isVisible,
    rearrange,
    setVisible,
    card,
    setCard,
    hasDebts,
    hasDepositInterest,
    pinned,
  }
}
