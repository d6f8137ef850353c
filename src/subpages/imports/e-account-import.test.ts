import { expect, test } from 'vitest'
import { getImportRecords } from '@/api/imports'
import { createPortfolio } from '@/api/portfolios'
import { browserHost } from '@/platform/browserHost'
import { storeFile } from '@/platform/files'
import { installPhoneHost } from '@/platform/host'
import { navigateTo } from '@/platform/pages'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, leaveBeforeResponse, openApp, settle } from '../../../tests/signedInApp'
import EAccountImport from './e-account-import.vue'
import ImportDetail from './import-detail.vue'

test('keeps the result of each row if the page is left during the import', async () => {
  await openApp('2026-12-22')
  const file = new File(['基金代码\t基金名称\t份额\t净值\n101234\t邻里混合\t1000\t1.5'], '持仓.xlsx')
  installPhoneHost({
    ...browserHost,
    chooseFile: async () => ({ path: storeFile(file), name: file.name, size: file.size }),
  })
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  const detail = 'subpages/my/data-import/import-detail'
  const page = await openPage(`subpages/my/data-import/e-account-import?portfolio_id=${id}`, EAccountImport, {
    others: { [detail]: ImportDetail },
  })
  await settle()
  await press('点击选择')
  await settle(1000)
  await leaveBeforeResponse('/imports/e_account/confirm', () => press('确认导入'))
  const [record] = await call(getImportRecords)
  await navigateTo(detail, { record_id: record!.id })
  await settle(1000)
  expect(page.text()).toContain('邻里混合')
  page.unmount()
  installPhoneHost(browserHost)
  closeApp()
})
