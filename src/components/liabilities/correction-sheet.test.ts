import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, useTemplateRef } from 'vue'
import {
  adjustLiability,
  createLiability,
  createLiabilityTransaction,
  getLiability,
  type Liability,
} from '@/api/liabilities'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../tests/signedInApp'
import CorrectionSheet from './correction-sheet.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

const typeInto = async (label: string, text: string) => {
  const row = [...document.querySelectorAll('.form-row')].find((one) => one.textContent?.includes(label))
  const input = row!.querySelector('input')!
  input.value = text
  input.dispatchEvent(new Event('input'))
  await settle()
}

test('keeps payments and corrections that another device records while the sheet is open', async () => {
  const added = { name: '房贷', liability_type: 'mortgage', start_date: '2026-01-01', principal: '100000' }
  const { id } = await call(createLiability, {
    body: { ...added, original_currency: 'CNY', exchange_rate: 1 } as never,
  })
  let open = (_: Liability) => {}
  const host = defineComponent(() => {
    const sheet = useTemplateRef<InstanceType<typeof CorrectionSheet>>('sheet')
    open = (debt) => sheet.value?.open(debt)
    return () => h(CorrectionSheet, { ref: 'sheet' })
  })
  const page = await openPage('pages/home/home', host)
  const read = () => call(getLiability, { id })

  open(await read())
  await settle()
  await call(createLiabilityTransaction, { id, body: { amount: 20_000, txn_date: '2026-03-03' } })
  await typeInto('备注', '核对过')
  await press('确认修正')
  await settle()
  expect(await read()).toMatchObject({ principal: 100_000, outstanding_amount: 80_000 })

  open(await read())
  await settle()
  await call(adjustLiability, { id, body: { new_outstanding: 80_000, new_principal: 90_000 } })
  await typeInto('新剩余应还', '70000')
  await press('确认修正')
  await settle()
  expect(await read()).toMatchObject({ principal: 90_000, outstanding_amount: 70_000 })
  page.unmount()
})
