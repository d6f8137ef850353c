// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import type { Asset } from '@/api/assets'
import type { Trade } from '@/services/assets/assetTrades'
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

test("hides a day's amounts and quantities if the user hides amounts, but no prices", async () => {
  setActivePinia(createPinia())
  useUserStore().toggleHideAssets()
  const series = [{ date: '2026-12-30', price: 1.2345, daily_pnl_original: 5 }]
  const trades = [
    { id: 't', type: 'buy', date: '2026-12-30', quantity: 100, price: 1.2, amount: 120 } as Trade,
  ]
  const props = { asset: {} as Asset, series, trades, isPending: false, today: '2026-12-31' }
  const calendar = mount(CalendarSection, { props, attachTo: document.body })
  calendar.findComponent({ name: 'PnlCalendar' }).vm.$emit('day-tap', { dateStr: '2026-12-30' })
  await nextTick()
  await nextTick()
  const figures = document.querySelectorAll('.day dd, .transaction-row span, .transaction-row .money')
  expect([...figures].map((figure) => figure.textContent).filter((text) => /[\d*]/.test(text))).toEqual([
    ...['+¥****', '¥1.2345', '**** 份', '单价 ¥1.2000', '¥****'],
  ])
  calendar.unmount()
})
