// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import type { Asset } from '@/api/assets'
import { useUserStore } from '@/stores/user'
import CalendarSection from './calendar-section.vue'

test('shows the new month when it begins, unless the user is looking at another one', async () => {
  setActivePinia(createPinia())
  const props = { asset: {} as Asset, series: [], trades: [], isPending: false, today: '2026-12-31' }
  const calendar = mount(CalendarSection, { props })
  expect(calendar.text()).toContain('2026年12月')
  await calendar.setProps({ today: '2027-01-01' })
  expect(calendar.text()).toContain('2027年1月')

  calendar.findComponent({ name: 'PnlCalendar' }).vm.$emit('nav', -1)
  await calendar.setProps({ today: '2027-02-01' })
  expect(calendar.text()).toContain('2026年12月')
})

test("hides a day's price if the user hides amounts", async () => {
  setActivePinia(createPinia())
  useUserStore().toggleHideAssets()
  const series = [{ date: '2026-12-30', price: 1.2345, daily_pnl: 5 }]
  const props = { asset: {} as Asset, series, trades: [], isPending: false, today: '2026-12-31' }
  const calendar = mount(CalendarSection, { props, attachTo: document.body })
  calendar.findComponent({ name: 'PnlCalendar' }).vm.$emit('day-tap', { dateStr: '2026-12-30' })
  await nextTick()
  await nextTick()
  expect(document.body.textContent).toMatch(/当日净值\s*¥\*{4}/)
  calendar.unmount()
})
