import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, useTemplateRef } from 'vue'
import type { RecurringRecord } from '@/api/plans'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import RerunSheet from './rerun-sheet.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

async function openSheet(record: object) {
  let open = (_: RecurringRecord) => {}
  const host = defineComponent(() => {
    const sheet = useTemplateRef<InstanceType<typeof RerunSheet>>('sheet')
    open = (opened) => sheet.value?.open(opened)
    return () => h(RerunSheet, { ref: 'sheet' })
  })
  const page = await openPage('pages/home/home', host)
  open({
    id: 'r',
    asset_id: 'a',
    type: 'buy',
    status: 'failed',
    date: '2026-03-03',
    ...record,
  } as RecurringRecord)
  await settle()
  return page
}

test('hides the stored amount and fee of a failed execution with the amounts', async () => {
  useUserStore().setHideAssets(true)
  const page = await openSheet({ amount: 777, fee_value: 7 })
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

test('reports a repeated execution as done if the service confirms it with an empty response', async () => {
  setTransport((request) => (request.url.endsWith('/reexecute') ? new Response() : respond(request)))
  const page = await openSheet({ amount: 777 })
  await press('确认恢复')
  await press('确认恢复')
  await settle()
  expect(page.text()).toContain('已恢复')
  page.unmount()
})
