import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { createPortfolio } from '@/api/portfolios'
import { browserHost } from '@/platform/browserHost'
import { emitEvent } from '@/platform/events'
import { storeFile } from '@/platform/files'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { draftSavedAt, saveVisionDraft } from '@/services/imports/visionDraft'
import { normalizeVisionItem, recomputeVisionRow } from '@/services/imports/visionRows'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { checkForNewDay } from '@/utils/serviceDay'
import { expectConsole } from '../../../tests/expectConsole'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, respond, settle } from '../../../tests/signedInApp'
import VisionImport from './vision-import.vue'

test('shows the new day as the reference date of an import that stays open past midnight', async () => {
  await openApp('2026-03-04')
  expectConsole('[Vision]')
  const row = normalizeVisionItem({ row_index: 0, name: '某公司', quantity: 100, market_value: 1200 })
  const draft = { items: [row], summary: undefined, portfolioId: '', visionLogId: '' }
  saveVisionDraft('r1', draft, useUserStore().userInfo)
  const page = await openPage('subpages/my/data-import/vision-import?record_id=r1', VisionImport)
  await settle()
  expect(page.text()).toContain('基准日期2026-03-04')
  vi.setSystemTime(new Date('2026-03-05T00:01:00+08:00'))
  checkForNewDay()
  await nextTick()
  expect(page.text()).toContain('基准日期2026-03-05')
  page.unmount()
  closeApp()
})

/** Chooses a picture. `response` contains what the backend reads in it. */
async function readPicture(response: object | null) {
  const file = new File(['picture'], 'list.png', { type: 'image/png' })
  installPhoneHost({
    ...browserHost,
    choosePictures: async () => [{ path: storeFile(file), name: file.name, size: file.size }],
  })
  const page = await openPage('subpages/my/data-import/vision-import', VisionImport)
  await press('选择截图')
  await settle(5000)
  setTransport((request) =>
    request.url.endsWith('/imports/vision/parse') ? Response.json(response) : respond(request),
  )
  await press('开始识别')
  await settle()
  installPhoneHost(browserHost)
  return page
}

test.each([
  ['omits their list', { import_record_id: 'r1', summary: {} }],
  ['is empty', null],
])('says that a picture contains no holdings if the response %s', async (_, response) => {
  await openApp('2026-03-04')
  expectConsole('[Vision]')
  const page = await readPicture(response)
  expect(page.text()).toContain('换一张持仓列表截图试试，或手动添加')
  page.unmount()
  closeApp()
})

test('assigns the chosen asset to the first holding in a picture, whose number 0 the service may omit', async () => {
  await openApp('2026-03-04')
  expectConsole('[Vision]', '[Import]')
  const holdings = [{ name: '某公司', quantity: 100, market_value: 1200 }, { row_index: 1 }]
  const page = await readPicture({ import_record_id: 'r1', items: holdings })
  const [first] = page.findAll('article')
  await first!.get('.open').trigger('click')
  emitEvent('vision:asset-picked', { id: 'a-980101', name: '指数联接', code: '980101', type: 'fund' })
  await settle()
  expect(first!.text()).toContain('980101')
  page.unmount()
  closeApp()
})

test('lets the user continue an import from the history while a missing value is being looked up', async () => {
  await openApp('2026-03-04')
  expectConsole('[Vision]')
  network.fault = (path) => (path === '/imports/vision/asset-price' ? 'held' : undefined)
  const row = { row_index: 0, name: '澜川银行', system_asset_id: 'a-609101', quantity: 100 }
  const page = await readPicture({ import_record_id: 'r1', items: [row] })
  expect(draftSavedAt('r1', useUserStore().userInfo)).toBeGreaterThan(0)
  page.unmount()
  closeApp()
})

test("doesn't offer to continue a finished import if a price arrives late", async () => {
  await openApp('2026-03-04')
  expectConsole('[Vision]', '[Import]')
  const user = useUserStore().userInfo
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  const asset = { name: '澜川银行', system_asset_id: 'a-609101', quantity: 100 }
  const items = [
    { ...asset, row_index: 1, market_value: 986 },
    { ...asset, row_index: 2 },
  ]
    .map(normalizeVisionItem)
    .map(recomputeVisionRow)
    .map((row) => ({ ...row, selected: row.row_state === 'ready' }))
  saveVisionDraft('r1', { items, summary: undefined, portfolioId: id, visionLogId: '' }, user)
  const page = await openPage('subpages/my/data-import/vision-import?record_id=r1', VisionImport)
  await settle()
  network.fault = (path) => (path === '/imports/vision/asset-price' ? 'held' : undefined)
  setTransport((request) =>
    request.url.endsWith('/imports/vision/confirm') ? Response.json({ imported_count: 1 }) : respond(request),
  )
  await press('补全金额后即可导入')
  await press('保存')
  await press('确认导入')
  await settle()
  expect(draftSavedAt('r1', user)).toBe(0)
  await deliverResponses()
  expect(draftSavedAt('r1', user)).toBe(0)
  page.unmount()
  closeApp()
})
