import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  createLiability,
  getLiability,
  getLiabilityTransactions,
  updateLiabilityTransaction,
  type LiabilityTransaction,
} from '@/api/liabilities'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import {
  closeApp,
  loseResponse,
  network,
  openApp,
  replaceLostEntry,
  respond,
  settle,
} from '../../../tests/signedInApp'
import Detail from './detail/detail.vue'
import Manage from './manage/manage.vue'

let page: VueWrapper

beforeEach(() => openApp('2026-12-23'))
afterEach(() => {
  page.unmount()
  closeApp()
})

const type = (label: string, text: string) => {
  const input = document.querySelector<HTMLInputElement>(`[role=group][aria-label="${label}"] input`)!
  input.value = text
  input.dispatchEvent(new Event('input'))
}

async function openDebt(original_currency = 'CNY') {
  const { id } = await call(createLiability, {
    body: {
      name: '车贷',
      liability_type: 'car_loan',
      principal: '1000',
      start_date: '2026-01-01',
      original_currency,
      exchange_rate: 1,
      repayment_day: null,
      advance_days: -1,
    },
  })
  page = await openPage(`subpages/liability/detail/detail?id=${id}`, Detail)
  await settle(2000)
  return id
}

test.each(['9000', '1000'])(
  'a correction to %s without a response leaves nothing behind in the next one',
  async (owed) => {
    const id = await openDebt()
    await press('修正')
    type('贷款本金', '9000')
    type('新剩余应还', owed)
    await loseResponse('/adjust', () => press('确认修正'))
    type('贷款本金', '1000')
    type('新剩余应还', '900')
    await press('确认修正')
    await replaceLostEntry()
    expect(await call(getLiability, { id })).toMatchObject({ principal: 1000, outstanding_amount: 900 })
    expect(await call(getLiabilityTransactions, { id })).toMatchObject([
      { amount: -100 },
      { txn_type: 'init' },
    ])
  },
)

test.each([
  ['', false],
  [', also if the service omits that the debt has not changed', true],
])('a corrected principal can be undone in the history%s', async (_, omitsEmptyValues) => {
  network.omitsEmptyValues = omitsEmptyValues
  const id = await openDebt()
  await press('修正')
  type('贷款本金', '1200')
  await press('确认修正')
  await settle(2000)
  expect(page.text()).toContain('贷款本金 ¥1,000.00 → ¥1,200.00')
  await press('修正 +¥0.00')
  await press('编辑')
  type('备注', '合同')
  await press('确认编辑')
  await settle(2000)
  expect(await call(getLiabilityTransactions, { id })).toMatchObject([{ amount: 0, remark: '合同' }, {}])
  await press('修正 +¥0.00')
  await press('删除')
  await press('删除')
  await settle(2000)
  expect(await call(getLiability, { id })).toMatchObject({ principal: 1000, outstanding_amount: 1000 })
  expect(await call(getLiabilityTransactions, { id })).toMatchObject([{ txn_type: 'init' }])
})

test('a new remark for a correction keeps the amount that another device has changed meanwhile', async () => {
  const id = await openDebt()
  await press('修正')
  type('新剩余应还', '900')
  await press('确认修正')
  await settle(2000)
  await press('修正 -¥100.00')
  await press('编辑')
  const [correction] = await call(getLiabilityTransactions, { id })
  const body = { amount: 150, txn_date: '2026-12-22', remark: '' }
  await call(updateLiabilityTransaction, { id: correction!.id, body })
  type('备注', '对账')
  await press('确认编辑')
  await settle(2000)
  expect(await call(getLiabilityTransactions, { id })).toMatchObject([
    { amount: -150, txn_date: '2026-12-22', remark: '对账' },
    {},
  ])
})

test("shows transactions in the debt's currency if the service omits theirs", async () => {
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith('/transactions')) return response
    const transactions = (await response.json()) as LiabilityTransaction[]
    return Response.json(transactions.map((each) => ({ ...each, original_currency: undefined })))
  })
  await openDebt('USD')
  expect(page.text()).toContain('剩余 $1,000.00')
  await press('修正')
  type('新剩余应还', '900')
  await press('确认修正')
  await settle(2000)
  await press('修正 -$100.00')
  await press('编辑')
  network.fault = (_, method) => (method === 'PATCH' ? 'refused' : undefined)
  await press('确认编辑')
  await settle(2000)
  expect(document.querySelector('[role=group][aria-label=调减金额]')?.textContent).toContain('$')
})

test('offers a new repayment plan after the last one was cancelled', async () => {
  setTransport(async (request) =>
    request.url.endsWith('/repayment-plan')
      ? Response.json({ id: '1', status: 'cancelled', monthly_amount: 100, day_of_month: 5 })
      : respond(request),
  )
  const id = await openDebt()
  await press('未设置')
  await settle()
  expect(currentLocation().query).toEqual({ liability_id: id })
})

test('says that there are no debts also if the service omits their list', async () => {
  setTransport(async () => Response.json({}))
  page = await openPage('subpages/liability/manage/manage', Manage)
  await settle(2000)
  expect(page.text()).toContain('暂无负债，点击添加负债开始')
})
