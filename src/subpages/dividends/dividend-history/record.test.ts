import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { openPage, press } from '../../../../tests/openPage'
import DividendHistory from './record.vue'

test("shows a portfolio's dividends when it is chosen, also after the user has collapsed the year", async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  const dividend = (portfolio_name: string, ex_date: string) => ({
    ex_date,
    sub_holdings: [{ portfolio_name, quantity: 100, earned: 10 }],
  })
  const records = [dividend('养老', '2026-05-08'), dividend('股票', '2026-04-02')]
  const history = { system_asset_id: 'a', summary: {}, yearly_groups: [{ year: 2026, records }] }
  setTransport(async () => new Response(JSON.stringify(history)))
  const page = await openPage('subpages/analysis/dividend-history/record?system_asset_id=a', DividendHistory)
  await press('2026年')
  expect(page.text()).not.toContain('2026-05-08')
  await press('养老')
  expect(page.text()).toContain('2026-05-08')
  page.unmount()
  setTransport()
})
