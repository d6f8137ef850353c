import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, useTemplateRef } from 'vue'
import { createAsset, type Asset } from '@/api/assets'
import { searchInstruments } from '@/api/catalogue'
import { createPriceAnchor } from '@/api/market'
import { createPortfolio } from '@/api/portfolios'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { openPage } from '../../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../../tests/signedInApp'
import PriceAnchorEditor from './price-anchor-editor.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

test('shows the user their own target prices also when amounts are hidden', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const [instrument] = await call(searchInstruments, { keyword: '980101' })
  const { id: system_asset_id, name } = instrument!
  const holding = { portfolio_id, system_asset_id, name, code: '980101', type: 'fund', is_custom: false }
  const asset = await call(createAsset, { body: holding as never })
  await call(createPriceAnchor, { id: asset.id, body: { direction: 'buy', anchor_price: 0.7 } })
  let open = (_: Asset) => {}
  const host = defineComponent(() => {
    const editor = useTemplateRef<InstanceType<typeof PriceAnchorEditor>>('editor')
    open = (item) => editor.value?.open(item)
    return () => h(PriceAnchorEditor, { ref: 'editor' })
  })
  const page = await openPage('pages/home/home', host)
  useUserStore().setHideAssets(true)
  open(asset)
  await settle()
  const price = document.querySelector<HTMLInputElement>(
    '[aria-label="买入锚点"] [aria-label="锚点价格"] input',
  )
  expect(price?.value).toBe('0.7000')
  page.unmount()
})
