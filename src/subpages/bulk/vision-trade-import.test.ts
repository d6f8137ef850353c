import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { browserHost } from '@/platform/browserHost'
import { storeFile } from '@/platform/files'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, respond, settle } from '../../../tests/signedInApp'
import VisionTradeImport from './vision-trade-import.vue'

let page: VueWrapper
beforeEach(async () => {
  await openApp('2026-12-22')
  installPhoneHost({
    ...browserHost,
    async choosePictures({ onChosen }) {
      onChosen?.()
      const file = new File(['picture'], 'list.png', { type: 'image/png' })
      return [{ path: storeFile(file), name: file.name, size: file.size }]
    },
  })
})
afterEach(() => {
  page.unmount()
  installPhoneHost(browserHost)
  closeApp()
})

/** Opens the page and chooses a picture. */
async function open({ isHoldingRefused = false, system_asset_id = 'a-609101' } = {}) {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const { id } = await call(createAsset, { body: { portfolio_id, system_asset_id, quantity: 0 } as never })
  if (isHoldingRefused) network.fault = (path) => (path === `/assets/${id}` ? 'refused' : undefined)
  const address = `subpages/asset/simple-transactions/vision-trade-import?assetId=${id}`
  page = await openPage(address, VisionTradeImport)
  await press('选择截图')
  await settle(5000)
}

test("doesn't read the pictures while another one is being uploaded", async () => {
  await open()
  network.fault = (path) => (path === '/uploads' ? 'held' : undefined)
  await press('添加截图')
  await settle(5000)
  await press('上传中…')
  expect(page.text()).toContain('已选 1 张')
  await deliverResponses()
  expect(page.text()).toContain('已选 2 张')
})

test("doesn't read the pictures before the holding has loaded, which determines the currency", async () => {
  await open({ isHoldingRefused: true })
  await press('开始识别')
  expect(page.text()).toContain('已选 1 张')
  network.fault = () => undefined
  await press('重试')
  await settle()
  await press('开始识别')
  expect(page.text()).not.toContain('已选 1 张')
})

test("looks up a fund's net asset value if the service omits that the fund isn't exchange-traded", async () => {
  setTransport(async (request) => {
    if (request.url.endsWith('/trade-parse')) {
      const trade = { trade_date: '2026-12-01', direction: 'buy', amount: 1000, state: 'ready' }
      return Response.json({ items: [trade] })
    }
    const response = await respond(request)
    return new Response((await response.text()).replace('"is_exchange_traded":false,', ''), response)
  })
  await open({ system_asset_id: 'a-980101-otc' })
  expect(page.text()).toContain('测试场外')
  await press('开始识别')
  await settle()
  expect(page.find('[aria-label="净值"]').exists()).toBe(false)
  await press('2026-12-01')
  await settle()
  expect(page.get<HTMLInputElement>('[aria-label="净值"] input').element.value).toBe('1.6562')
})

test('adjusts the amount of a trade to a corrected price if the picture has no amount', async () => {
  await open()
  const trade = { trade_date: '2026-12-01', direction: 'sell', price: 10, quantity: 100, state: 'ready' }
  setTransport((request) =>
    request.url.endsWith('/trade-parse') ? Response.json({ items: [trade] }) : respond(request),
  )
  await press('开始识别')
  await settle()
  await press('2026-12-01')
  const amount = page.get<HTMLInputElement>('[aria-label="金额"] input')
  expect(amount.element.value).toBe('1,000')
  await page.get('[aria-label="价格"] input').setValue('10.5')
  expect(amount.element.value).toBe('1,050')
  expect(page.text()).toContain('10.50 × 100.00 股 · 手续费 0.00')
})

test('says that the pictures contain only other assets if the service then omits the list of trades', async () => {
  await open()
  const user = useUserStore()
  user.setHideAssets(true)
  user.setUserHideName(true)
  setTransport((request) =>
    request.url.endsWith('/trade-parse')
      ? Response.json({ ignored_assets: [{ name: '栖梧酒业', count: 2 }] })
      : respond(request),
  )
  await press('开始识别')
  await settle()
  expect(page.text()).toContain('另检测到 1 只其它标的共 2 条（栖**业），已忽略')
  user.setUserHideName(false)
  user.setHideAssets(false)
})

test.each([
  ['提交失败，请重试', { created: 0 }],
  ['已导入 1 笔已保存到账本', { created: 1, items: null, skipped: null }],
  ['已导入 1 笔已保存到账本', {}],
])('after an import, says "%s" if the response is %j', async (text, response) => {
  await open()
  const trade = { row_index: 0, trade_date: '2026-12-01', direction: 'buy', price: 10, quantity: 100 }
  setTransport((request) => {
    if (request.url.endsWith('/trade-parse')) return Response.json({ items: [{ ...trade, state: 'ready' }] })
    return request.url.endsWith('/batch') ? Response.json(response) : respond(request)
  })
  await press('开始识别')
  await settle()
  await press('确认导入')
  await settle()
  expect(page.text()).toContain(text)
})
