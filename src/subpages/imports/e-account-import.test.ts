import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getImportRecords } from '@/api/imports'
import { createPortfolio } from '@/api/portfolios'
import { browserHost } from '@/platform/browserHost'
import { openLayers } from '@/platform/dialogs'
import { storeFile } from '@/platform/files'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { navigateTo } from '@/platform/pages'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, leaveBeforeResponse, openApp, respond, settle } from '../../../tests/signedInApp'
import EAccountImport from './e-account-import.vue'
import ImportDetail from './import-detail.vue'

const detail = 'subpages/my/data-import/import-detail'
let page: VueWrapper
beforeEach(() => openApp('2026-12-22'))
afterEach(() => {
  page.unmount()
  installPhoneHost(browserHost)
  closeApp()
})

/** Opens the import for a new portfolio. The phone offers a file with one fund. */
async function open() {
  const file = new File(['基金代码\t基金名称\t份额\t净值\n101234\t邻里混合\t1000\t1.5'], '持仓.xlsx')
  installPhoneHost({
    ...browserHost,
    chooseFile: async () => ({ path: storeFile(file), name: file.name, size: file.size }),
  })
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  page = await openPage(`subpages/my/data-import/e-account-import?portfolio_id=${id}`, EAccountImport, {
    others: { [detail]: ImportDetail },
  })
  await settle()
}

async function chooseFile() {
  await press('点击选择')
  await settle(1000)
}

/** Changes what the service reads in the file. */
const changeReading = (changes: object) =>
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith('/e_account/parse-base64')) return response
    return Response.json({ ...(await response.json()), ...changes })
  })

test('keeps the result of each row if the page is left during the import', async () => {
  await open()
  await chooseFile()
  await leaveBeforeResponse('/imports/e_account/confirm', () => press('确认导入'))
  const [record] = await call(getImportRecords)
  await navigateTo(detail, { record_id: record!.id })
  await settle(1000)
  expect(page.text()).toContain('邻里混合')
})

test('counts all funds as imported if the service omits the counts', async () => {
  changeReading({ summary: {} })
  await open()
  await chooseFile()
  expect(page.text()).toContain('0目标组合已有0失败')
  await press('确认导入')
  await settle(1000)
  expect(page.text()).toContain('1总数1成功0跳过0失败')
})

test('shows why a file was refused, not an import without funds', async () => {
  setTransport((request) =>
    request.url.endsWith('/parse-base64') ? Response.json({ message: '格式不支持' }) : respond(request),
  )
  await open()
  await chooseFile()
  expect(page.text()).toContain('格式不支持')
  expect(page.text()).not.toContain('导入预览')
})

test('asks nothing about a file if the page was left while it was being read', async () => {
  changeReading({ duplicate_hint: { is_duplicate_file: true } })
  await open()
  await leaveBeforeResponse('/imports/e_account/parse-base64', () => press('点击选择'))
  expect(openLayers.dialogs).toEqual([])
})

test('shows the result also if the service confirms the import with an empty response', async () => {
  await open()
  await chooseFile()
  setTransport(async (request) => {
    const response = await respond(request)
    return request.url.endsWith('/e_account/confirm') ? new Response() : response
  })
  await press('确认导入')
  await settle(1000)
  expect(page.text()).toContain('已导入 1 项')
})
