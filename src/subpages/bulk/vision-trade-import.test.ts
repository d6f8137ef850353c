import { expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { browserHost } from '@/platform/browserHost'
import { storeFile } from '@/platform/files'
import { installPhoneHost } from '@/platform/host'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../tests/signedInApp'
import VisionTradeImport from './vision-trade-import.vue'

test("doesn't read the pictures while another one is being uploaded", async () => {
  await openApp('2026-12-22')
  installPhoneHost({
    ...browserHost,
    async choosePictures({ onChosen }) {
      onChosen?.()
      const file = new File(['picture'], 'list.png', { type: 'image/png' })
      return [{ path: storeFile(file), name: file.name, size: file.size }]
    },
  })
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const share = { portfolio_id, system_asset_id: 'a-609101', quantity: 0 }
  const { id } = await call(createAsset, { body: share as never })
  const address = `subpages/asset/simple-transactions/vision-trade-import?assetId=${id}`
  const page = await openPage(address, VisionTradeImport)
  await press('选择截图')
  await settle(5000)
  network.fault = (path) => (path === '/uploads' ? 'held' : undefined)
  await press('添加截图')
  await settle(5000)
  await press('开始识别')
  expect(page.text()).toContain('已选 1 张')
  await deliverResponses()
  expect(page.text()).toContain('已选 2 张')
  page.unmount()
  installPhoneHost(browserHost)
  closeApp()
})
