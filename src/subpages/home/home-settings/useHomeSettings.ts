import { computed, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { onHide, onUnload } from '@/platform/pageLife'
import type { HomeStats } from '@/records/home'
import { getHomeStats, type HomeStatsCacheEntry } from '@/services/home/homeFigures'
import {
  changeHomeSetting,
  readCardSettings,
  readHomeSettings,
  readLayout,
  sendHomeSettings,
  type HomeCardSettings,
  type HomeSettingKey,
} from '@/services/home/homeSettings'
import { useUserStore } from '@/stores/user'
import {
  hasHomeCard,
  homeSettingKeys,
  isHomeModuleVisible,
  rearrangeModules,
  sortHomeModules,
  type HomeModule,
} from '@/services/home/homeLayout'
import { storage } from '@/utils/storage'
import { usePinnedCharts } from './usePinnedCharts'

/** The user's choices for the home tab: on the device at once, on the server when the page is left. */
export function useHomeSettings() {
  const user = useUserStore()
  const owner = user.userInfo

  const layout = shallowRef(readLayout(readHomeSettings(owner)))
  const card = shallowRef(readCardSettings(readHomeSettings(owner)))

  const modules = computed(() => sortHomeModules(layout.value.order).filter(hasHomeCard))
  const isVisible = (module: HomeModule) => isHomeModuleVisible(module, layout.value.visibility)

  const keep = (key: HomeSettingKey, value: unknown) => changeHomeSetting(key, value, owner)
  const send = () => void sendHomeSettings(owner)
  onHide(send)
  onUnload(send)

  function rearrange(rearranged: HomeModule[]) {
    const order = rearrangeModules(
      layout.value.order,
      rearranged.map((module) => module.key),
    )
    layout.value = { ...layout.value, order }
    keep('home_module_order', order)
  }

  function setVisible(module: HomeModule, on: boolean) {
    const visibility = { ...layout.value.visibility, [module.key]: on }
    layout.value = { ...layout.value, visibility }
    keep('home_module_visibility', visibility)
  }

  function setCard<Field extends keyof HomeCardSettings>(field: Field, value: HomeCardSettings[Field]) {
    card.value = { ...card.value, [field]: value }
    keep(homeSettingKeys[field], value)
  }

  // Some rows concern only users with debts, or with interest on deposits.
  const stats = shallowRef(readStats())
  const hasDebts = computed(() => typeof stats.value?.debt_ratio === 'number')
  const hasDepositInterest = computed(() => Boolean(stats.value?.hasDepositInterest))

  function readStats(): HomeStats | undefined {
    const copy = storage.get('home_stats_cache', owner) as HomeStatsCacheEntry | undefined
    return copy?.isDemoMode ? undefined : copy?.stats
  }

  const { ask } = useLatest()
  ask(getHomeStats({ errorDisplay: 'silent' })).then(
    (answer) => {
      if (answer !== stale && answer) stats.value = answer
    },
    (error: unknown) => console.warn('[Home Settings] 获取首页数据失败:', error),
  )

  const pinned = usePinnedCharts(readHomeSettings(owner).pinnedCharts, (charts) =>
    keep('home_pinned_charts', charts),
  )

  return { modules, isVisible, rearrange, setVisible, card, setCard, hasDebts, hasDepositInterest, pinned }
}
