import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { emitEvent } from '@/platform/events'
import { setTransport } from '@/platform/http'
import { normalizeVisionItem } from '@/services/imports/visionRows'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../tests/expectConsole'
import { onPage } from '../../../tests/onPage'
import { useVisionRows } from './useVisionRows'

const share = { id: 'hk-09801', name: '潮声互联', code: '09801', type: 'stock_hk', currency: 'HKD' }
const fund = { id: 'a-980101', name: '指数联接', code: '980101', type: 'fund', currency: 'CNY' }

test('masks the name of an asset in the question whether to add it again', async () => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  useUserStore().setUserHideName(true)
  const { result: list, leave } = onPage(() =>
    useVisionRows(
      () => '',
      () => {},
    ),
  )
  const row = normalizeVisionItem({ row_index: 0, name: '澜川银行', row_state: 'ready' })
  void list.toggle({ ...row, blocked: true })
  expect(openLayers.dialogs[0]?.content).toMatch(/^澜\*\*行 已经在当前组合里/)
  openLayers.dialogs[0]?.close({ confirm: false, content: '' })
  useUserStore().setHideAssets(false)
  useUserStore().setUserHideName(false)
  leave()
})

test.each([
  ['the same asset twice', [share, share], { system_asset_id: 'hk-09801', market_value: 1320 }],
  ['another one', [share, fund], { system_asset_id: 'a-980101', market_value: 1200 }],
])(
  'choosing %s before the exchange rate has loaded applies the last choice once',
  async (_, picked, matched) => {
    expectConsole('[Pages]')
    setActivePinia(createPinia())
    useUserStore().setAuth('token', { id: 'ann' })
    const arrivals: (() => void)[] = []
    setTransport(async () => {
      await new Promise<void>((resolve) => arrivals.push(resolve))
      return Response.json({ rate: 1.1 })
    })
    const { result: list, leave } = onPage(() =>
      useVisionRows(
        () => '',
        () => {},
      ),
    )
    const row = normalizeVisionItem({ row_index: 0, name: '某公司', quantity: 100, market_value: 1200 })
    list.rows.value = [row]
    for (const asset of picked) {
      list.openImportAssetPicker(list.rows.value[0]!)
      emitEvent('vision:asset-picked', asset)
      await flushPromises()
    }
    arrivals.forEach((resolve) => resolve())
    await flushPromises()
    expect(list.rows.value).toMatchObject([matched])
    leave()
  },
)
