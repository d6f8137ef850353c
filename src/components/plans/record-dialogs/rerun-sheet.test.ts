import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, useTemplateRef } from 'vue'
import type { RecurringRecord } from '@/api/plans'
import { useUserStore } from '@/stores/user'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../../tests/signedInApp'
import RerunSheet from './rerun-sheet.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

test('hides the stored amount and fee of a failed execution with the amounts', async () => {
  let open = (_: RecurringRecord) => {}
  const host = defineComponent(() => {
    const sheet = useTemplateRef<InstanceType<typeof RerunSheet>>('sheet')
    open = (record) => sheet.value?.open(record)
    return () => h(RerunSheet, { ref: 'sheet' })
  })
  const page = await openPage('pages/home/home', host)
  useUserStore().setHideAssets(true)
  const failed = { type: 'buy', status: 'failed', date: '2026-03-03', amount: 777, fee_value: 7 }
  open({ id: 'r', asset_id: 'a', ...failed } as RecurringRecord)
  await settle()
  const texts = [...document.querySelectorAll('[role=dialog] input')].map(
    (one) => (one as HTMLInputElement).value,
  )
  expect(texts.filter((text) => text === '****')).toHaveLength(2)
  await press('确认恢复')
  await settle()
  const rows = [...document.querySelectorAll('[role=dialog] .form-row')].map((row) => row.textContent)
  expect(rows.slice(0, 3)).toEqual(['定投日期2026-03-03', '定投金额****', '手续费****'])
  page.unmount()
})
