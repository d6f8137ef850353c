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

/** Opens the import for a new portfolio. The phone offers a file with one fund and the given further lines. */
async function open(lines = '') {
  const file = new File(
    [`基金代码\t基金名称\t份额\t净值\n101234\t邻里混合\t1000\t1.5\n${lines}`],
    '持仓.xlsx',
  )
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

test('shows the account of a fund also if the file does not name the institution', async () => {
  changeReading({ items: [{ row_index: 1, code: '101234', trade_account: 'T9', match_status: 'matched' }] })
  await open()
  await chooseFile()
  expect(page.text()).toContain('账号 T9')
})

test('counts all selected funds as imported if the service omits the counts', async () => {
  changeReading({ summary: {} })
  await open('\t没有代码\t10\t1')
  await chooseFile()
  expect(page.text()).toContain('0目标组合已有0失败')
  await press('确认导入')
  await settle(1000)
  expect(page.text()).toContain('2总数1成功0跳过1失败')
})

test.each([
  ['why a file was refused', () => Response.json({ message: '格式不支持' }), '格式不支持'],
  ['why a file was refused with a code', () => Response.json({ code: 4, message: '太大' }), '太大'],
  ['that the connection failed', () => Promise.reject(new TypeError('gone')), '还没有等到结果'],
])('shows %s, not an import without funds', async (_, parse, text) => {
  setTransport((request) => (request.url.endsWith('/parse-base64') ? parse() : respond(request)))
  await open()
  await chooseFile()
  expect(page.text()).toContain(text)
  expect(page.text()).not.toContain('导入预览')
})

test('asks nothing about a file if the page was left while it was being read', async () => {
  changeReading({ duplicate_hint: { is_duplicate_file: true } })
  await open()
  await leaveBeforeResponse('/imports/e_account/parse-base64', () => press('点击选择'))
  expect(openLayers.dialogs).toEqual([])
})

const refused = { row_index: 1, error: '组合已满' }
test.each([
  ['is empty', undefined, '1成功0跳过0失败'],
  ['only counts the skipped funds', { skipped_count: 1 }, '0成功1跳过0失败'],
  ['omits that a fund was not saved', { failed_count: 1, results: [refused] }, '0成功0跳过1失败'],
  ['is in an envelope', { data: { imported_count: 0, failed_count: 1 } }, '0成功0跳过1失败'],
])('shows the result of an import if the response %s', async (_, response, counts) => {
  await open()
  await chooseFile()
  setTransport(async (request) => {
    const usual = await respond(request)
    if (!request.url.endsWith('/e_account/confirm')) return usual
    return response ? Response.json(response) : new Response()
  })
  await press('确认导入')
  await settle(1000)
  expect(page.text()).toContain(`1总数${counts}`)
})
