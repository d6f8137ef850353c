import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useUserStore } from '@/stores/user'
import PnlCalendar from './pnl-calendar.vue'

const figures = { pnl: 777, rate: 0.012 }
const day = { day: 1, dateStr: '2026-12-01', hasValue: true, ...figures }
const month = { key: '12', label: '12月', hasData: true, ...figures }

test.each([
  ['amounts by day', { days: [day] }, ['+****', '+****', '+1.20%']],
  ['rates by day', { metric: 'rate', days: [day] }, ['+1.20%', '+****', '+1.20%']],
  ['months', { view: 'month', groups: [month] }, ['+****', '+1.20%', '+****', '+1.20%']],
] as const)('masks amounts, but no rates: %s', (_, props, texts) => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const calendar = mount(PnlCalendar, {
    props: { ...props, summary: { label: '合计', ...figures } } as never,
  })
  expect(calendar.text().match(/\+[\d.*]+%?/g)).toEqual(texts)
})
