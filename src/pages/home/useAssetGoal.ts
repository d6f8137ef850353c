import { reactive } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { onEvent } from '@/platform/events'
import type { GoalType } from '@/services/home/homeTrend'
import { useUserStore } from '@/stores/user'
import { getUserSetting } from '@/utils/settings'

const noGoal = () => ({ amount: 0, currency: 'CNY', type: 'total' as GoalType })

/** The wealth that the user is heading for, in the currency that they chose for it. */
export function useAssetGoal() {
  const user = useUserStore()
  const { ask } = useLatest()
  const goal = reactive(noGoal())

  const clear = () => void Object.assign(goal, noGoal())
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  /** What can't be read leaves the goal as it was. */
  async function load(): Promise<void> {
    if (!user.isLoggedIn) return
    const keys = ['asset_goal_amount', 'asset_goal_type', 'asset_goal_currency']
    const read = (key: string) => getUserSetting(key, { errorDisplay: 'silent' })
    const answer = await ask(Promise.all(keys.map(read)))
    if (answer === stale) return
    const [amount, type, currency] = answer.map((setting) => setting?.value)
    Object.assign(goal, {
      amount: Number(amount) || 0,
      type: type === 'net' ? 'net' : 'total',
      currency: String(currency || 'CNY').toUpperCase(),
    })
  }

  return { goal, load }
}

export type AssetGoal = ReturnType<typeof useAssetGoal>['goal']
