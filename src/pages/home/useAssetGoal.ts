import { reactive } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { onEvent } from '@/platform/events'
import type { GoalType } from '@/services/homeTrend'
import { useUserStore } from '@/stores/user'
import { settingsApi } from '@/utils/settings'

const noGoal = () => ({ amount: 0, currency: 'CNY', type: 'total' as GoalType })

/** The wealth that the user is heading for, in the currency that they chose for it. */
export function useAssetGoal() {
  const user = useUserStore()
  const { ask } = useLatest()
  const goal = reactive(noGoal())

  const clear = () => void Object.assign(goal, noGoal())
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  async function load(): Promise<void> {
    if (!user.isLoggedIn) return
    const { getAssetGoal, getAssetGoalType, getAssetGoalCurrency } = settingsApi
    const answer = await ask(Promise.all([getAssetGoal(), getAssetGoalType(), getAssetGoalCurrency()]))
    if (answer === stale) return
    const [amount, type, currency] = answer
    Object.assign(goal, { amount, type, currency })
  }

  return { goal, load }
}

export type AssetGoal = ReturnType<typeof useAssetGoal>['goal']
