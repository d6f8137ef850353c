import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { GoalMember } from '@/api/goals'
import { useUserStore } from '@/stores/user'
import MemberRow from './member-row.vue'

test('shows rates, but no amounts, while the user hides amounts', () => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const member: GoalMember = {
    asset_id: '1',
    name: '存款',
    code: '',
    amount: 777,
    ratio: 28,
    is_custom: false,
    returns: {
      daily_pnl: -77,
      daily_rate: -0.5,
      holding_pnl: 77,
      holding_rate: 12,
      cumulative_pnl: 7777,
      annual_rate: 2.5,
      holding_enabled: true,
    },
  }
  const text = mount(MemberRow, { props: { member, currency: 'CNY', showsReturns: true } }).text()
  for (const rate of ['占目标 28%', '(-0.50%)', '年利率 2.5%', '(+12.00%)']) expect(text).toContain(rate)
  expect(text).not.toMatch(/7/)
})
