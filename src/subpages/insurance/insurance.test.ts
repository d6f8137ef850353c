import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createInsurancePolicy,
  createPolicyCashFlow,
  deletePolicyCashFlow,
  getInsurancePolicies,
  getInsurancePolicy,
  getInsuranceSubjects,
  getPolicyAttachments,
  getPolicyCashFlows,
  surrenderInsurancePolicy,
  updateInsurancePolicy,
  type InsurancePolicy,
  type PolicyPayload,
} from '@/api/insurance'
import { openLayers } from '@/platform/dialogs'
import { storeFile } from '@/platform/files'
import { installPhoneHost, phoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { uploadPolicyAttachment } from '@/services/insurance/attachments'
import { draftsToImport, recognizedPolicy } from '@/services/insurance/recognition'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { clearQueryCache } from '@/utils/queryCache'
import { expectConsole } from '../../../tests/expectConsole'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import {
  closeApp,
  deliverResponses,
  loseResponse,
  network,
  openApp,
  replaceLostEntry,
  respond,
  settle,
} from '../../../tests/signedInApp'
import Detail from './detail/detail.vue'
import Edit from './edit/edit.vue'
import DuePayments from './list/due-payments.vue'
import List from './list/list.vue'
import Ocr from './ocr/ocr.vue'

let page: VueWrapper
const host = phoneHost()

beforeEach(async () => {
  expectConsole('[insurance]')
  await openApp('2026-12-23')
})
afterEach(() => {
  page?.unmount()
  installPhoneHost(host)
  closeApp()
})

const createPolicy = async (more: Partial<PolicyPayload> = {}) => {
  const body = { name: '重疾险', premium_amount: 1000, payment_years: 20, policy_no: 'P-4711', ...more }
  return (await call(createInsurancePolicy, { body })).id
}
const type = (label: string, text: string) => {
  const input = document.querySelector<HTMLInputElement>(`[role=group][aria-label="${label}"] input`)!
  input.value = text
  input.dispatchEvent(new Event('input'))
}

test('shows the stored list at once on the same day, without policy and card numbers', async () => {
  await createPolicy({ debit_card: '6222-0001' })
  /** What the page shows before the response arrives. */
  const textBeforeResponse = async (time: string) => {
    vi.setSystemTime(new Date(`${time}:00+08:00`))
    clearQueryCache()
    page = await openPage('subpages/insurance/list', List)
    const isThere = page.text().includes('重疾险')
    page.unmount()
    return isThere
  }
  page = await openPage('subpages/insurance/list', List)
  await settle(2000)
  page.unmount()
  const kept = JSON.stringify({ ...localStorage })
  expect([kept.includes('重疾险'), /4711|6222/.test(kept)]).toEqual([true, false])
  network.fault = () => 'held'
  const times = ['2026-12-23T12:30', '2026-12-23T23:59', '2026-12-24T00:01']
  const seen = []
  for (const time of times) seen.push(await textBeforeResponse(time))
  expect(seen).toEqual([true, true, false])
  expect(await textBeforeResponse('2026-12-23T11:00')).toBe(false)
})

test("a policy can't be saved before it is loaded", async () => {
  const id = await createPolicy()
  network.fault = (path, method) => (path.endsWith(id) && method === 'GET' ? 'lost' : undefined)
  page = await openPage(`subpages/insurance/edit?id=${id}`, Edit)
  await settle(10_000)
  expect(page.text()).toContain('保单加载失败')
  expect([...document.querySelectorAll('button')].some(({ textContent }) => textContent === '保存')).toBe(
    false,
  )
})

test('reports each visit to a policy, also if its data is cached', async () => {
  const report = vi.spyOn(analytics, 'trackPageView')
  const id = await createPolicy()
  for (const visits of [1, 2]) {
    page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
    await settle(2000)
    const reported = report.mock.calls.filter(([path]) => path === '/subpages/insurance/detail')
    expect(reported).toHaveLength(visits)
    if (visits === 1) page.unmount()
  }
})

test('records a premium whose response was lost once', async () => {
  const id = await createPolicy({ next_payment_date: '2026-12-30' })
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  await press('记录缴费')
  await settle()
  let losses = 4
  network.fault = (path, method) =>
    path.endsWith('/cash-flows') && method === 'POST' && losses-- > 0 ? 'lost' : undefined
  await press('确认记录')
  await settle(30_000)
  expect(openLayers.dialogs.at(-1)?.title).toBe('还没有等到结果')
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle(5000)
  expect(await call(getPolicyCashFlows, { id })).toHaveLength(1)
  expect(await call(getInsurancePolicy, { id })).toMatchObject({ next_payment_date: '2027-12-30' })
  expect(page.text()).toContain('已缴 1 / 20 期')
})

test('asks before a second premium in a period, which counts as the next one until either is deleted', async () => {
  const id = await createPolicy({ next_payment_date: '2026-12-30' })
  const paid = async () => {
    const { paid_periods, next_payment_date } = await call(getInsurancePolicy, { id })
    return [paid_periods, next_payment_date]
  }
  const respond = async (confirm: boolean) => {
    await settle()
    expect(openLayers.dialogs.at(-1)?.title).toBe('这一期已有缴费记录')
    openLayers.dialogs.at(-1)!.close({ confirm, content: '' })
    await settle(2000)
  }
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  await press('补录')
  await settle()
  // Another person paid three days ago and records it now.
  const body = { flow_date: '2026-12-20', flow_type: 'premium', direction: 'out', amount: 1000 } as const
  await call(createPolicyCashFlow, { id, body })
  await settle()
  await press('添加一期')
  await press('删除第 1 行')
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle()
  await press('确认补录')
  await respond(false)
  expect(await paid()).toEqual([1, '2027-12-30'])
  await press('记录缴费')
  await settle()
  await press('确认记录')
  await respond(true)
  expect(await paid()).toEqual([2, '2028-12-30'])

  const [second, first] = await call(getPolicyCashFlows, { id })
  await call(deletePolicyCashFlow, { id: first!.id })
  expect(await paid()).toEqual([1, '2027-12-30'])
  await call(deletePolicyCashFlow, { id: second!.id })
  expect(await paid()).toEqual([0, '2026-12-30'])
})

test('only sends changed fields, so that a premium recorded meanwhile still moves the due date', async () => {
  const id = await createPolicy({ next_payment_date: '2026-12-30', paid_periods: 8 })
  const payPremium = (flow_date: string) => {
    const body = { flow_date, flow_type: 'premium', direction: 'out', amount: 1000 } as const
    return call(createPolicyCashFlow, { id, body })
  }
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  await press('调整')
  await settle()
  await payPremium('2026-12-20')
  await press('保存')
  await settle(2000)
  expect(await call(getInsurancePolicy, { id })).toMatchObject({ next_payment_date: '2027-12-30' })
  page.unmount()

  page = await openPage(`subpages/insurance/edit?id=${id}`, Edit)
  await settle(2000)
  // This page only notices when it saves.
  network.fault = (path, method) => (path.endsWith(id) && method === 'GET' ? 'held' : undefined)
  await payPremium('2026-12-22')
  type('保单名称', '终身重疾险')
  await press('保存')
  await settle(2000)
  network.fault = () => undefined
  await deliverResponses()
  await settle(2000)
  expect(await call(getInsurancePolicy, { id })).toMatchObject({
    name: '终身重疾险',
    next_payment_date: '2028-12-30',
  })
})

test("keeps another device's surrender value unless the user changes it", async () => {
  const id = await createPolicy({ category: 'savings' })
  const setValue = (cash_value: number, cash_value_date: string) =>
    call(updateInsurancePolicy, { id, body: { cash_value, cash_value_date } })
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  for (const [typed, expected] of [
    ['', { cash_value: 900, cash_value_date: '2026-12-20' }],
    ['950', { cash_value: 950, cash_value_date: '2026-12-01' }],
  ] as const) {
    await setValue(800, '2026-12-01')
    await settle(2000)
    await press('更新现价')
    await settle()
    if (typed) type('现金价值', typed)
    await setValue(900, '2026-12-20')
    await press('确认更新')
    await settle(2000)
    expect(await call(getInsurancePolicy, { id })).toMatchObject(expected)
  }
})

test('replaces a premium or policy whose response was lost with the one that is then saved', async () => {
  const id = await createPolicy({ next_payment_date: '2026-12-30' })
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  await press('记录缴费')
  await loseResponse('/cash-flows', () => press('确认记录'))
  type('金额', '900')
  await press('确认记录')
  await replaceLostEntry()
  expect(await call(getPolicyCashFlows, { id })).toMatchObject([{ amount: 900 }])
  expect(await call(getInsurancePolicy, { id })).toMatchObject({ next_payment_date: '2027-12-30' })
  page.unmount()

  page = await openPage('subpages/insurance/edit', Edit)
  await settle(2000)
  type('保单名称', '医疗险')
  type('缴费年限', '1')
  await loseResponse('/policies', () => press('保存'))
  type('保单名称', '住院医疗险')
  await press('保存')
  await replaceLostEntry()
  const { groups } = await call(getInsurancePolicies, { view: 'all' })
  const names = groups.flatMap(({ policies }) => policies.map(({ name }) => name))
  expect(names.toSorted()).toEqual(['住院医疗险', '重疾险'])
})

test('records past premiums whose response was lost once, together with newly added ones', async () => {
  const id = await createPolicy()
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  await press('补录')
  await settle()
  // The first row has no date yet; the next one gets today's.
  await press('添加一期')
  await press('删除第 1 行')
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle()
  await loseResponse('/batch', () => press('确认补录'))
  await press('添加一期')
  await press('确认补录')
  await settle(2000)
  expect(openLayers.actionSheet?.title).toContain('现在核对到已经保存')
  openLayers.actionSheet!.close(0)
  await settle(2000)
  expect(await call(getPolicyCashFlows, { id })).toHaveLength(2)
})

test('adds an insured person whose response was lost once, and links the policy to them', async () => {
  let losses = 1
  network.fault = (path, method) =>
    path.endsWith('/subjects') && method === 'POST' && losses-- > 0 ? 'lost' : undefined
  await call(getInsuranceSubjects)
  const found = recognizedPolicy({ draft: { name: '医疗险' }, insured_names: ['林小满'] })
  const drafts = draftsToImport([found])
  await settle(5000)
  const subjects = await call(getInsuranceSubjects)
  expect((await drafts)[0]!.subject_ids).toEqual(subjects.map(({ id }) => id))
  expect(subjects).toMatchObject([{ name: '林小满' }])
})

test('uploads the files of a new policy after saving it, and names one that fails', async () => {
  const names = ['policy.pdf', 'bill.png']
  installPhoneHost({
    ...host,
    chooseFile: async () => {
      const name = names.shift()!
      return { path: storeFile(new File(['x'], name)), name, size: 1 }
    },
  })
  page = await openPage('subpages/insurance/edit', Edit)
  await settle(2000)
  type('保单名称', '医疗险')
  type('缴费年限', '1')
  await press('上传附件')
  await press('上传附件')
  let uploads = 0
  // The response to the first upload is lost.
  network.fault = (path, method) =>
    path.endsWith('/attachments') && method === 'POST' ? (++uploads === 2 ? 'refused' : 'lost') : undefined
  await press('保存')
  await settle(1000)
  expect(openLayers.dialogs.at(-1)?.content).toBe('已保存，1 个附件上传失败：bill.png')
  const id = network.requests.find((path) => path.endsWith('/attachments'))!.split('/')[3]!
  expect(await call(getPolicyAttachments, { id })).toMatchObject([{ file_name: 'policy.pdf' }])
  expect(currentLocation().path).not.toBe('subpages/insurance/edit')
})

test('a surrendered policy offers no changes of its plan, also if its cover would still last', async () => {
  const id = await createPolicy({ category: 'savings', cash_value: 900 })
  await call(surrenderInsurancePolicy, { id })
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith(`/policies/${id}`)) return response
    return Response.json({ ...((await response.json()) as InsurancePolicy), is_expired: false })
  })
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  expect(page.text()).toContain('已退保，不再提醒缴费')
  expect(page.text()).not.toContain('调整 ›')
  expect(page.get('[role=switch]').attributes()).toHaveProperty('disabled')
})

test('an end of cover is no payment, even if the service names the premium', () => {
  const due = { policy_id: '1', policy_name: '医疗险', due_date: '2026-12-30', days_left: 7, amount: 500 }
  const items = (['coverage', 'payment'] as const).map((due_kind) => ({ ...due, due_kind }))
  page = mount(DuePayments, { props: { items, total: 500 } })
  expect(page.findAll('.entry-row').map((row) => row.text().includes('¥500.00'))).toEqual([false, true])
})

test('shows a policy without payments and files, also if the service omits their lists', async () => {
  const id = await createPolicy()
  setTransport(async (request) =>
    /(cash-flows|attachments)$/.test(request.url) ? Response.json({}) : respond(request),
  )
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  expect(page.text()).toContain('暂无附件')
  expect(page.text()).toContain('暂无缴费记录')
})

test('says that a payment or an end of cover is due today, also if the service omits 0 days', async () => {
  await createPolicy({ next_payment_date: '2026-12-23' })
  await createPolicy({ coverage_term_type: 'fixed', coverage_end_date: '2026-12-23' })
  network.omitsEmptyValues = true
  page = await openPage('subpages/insurance/list', List)
  await settle(1000)
  expect(page.text()).toMatch(/今天缴费.*今天到期.*全部.*今天到期/)
})

test('offers the camera for policies on paper', async () => {
  const choosePictures = vi.fn(async () => [])
  installPhoneHost({ ...host, choosePictures })
  page = await openPage('subpages/insurance/ocr', Ocr)
  await press('选择图片')
  expect(choosePictures).toHaveBeenCalledWith(expect.objectContaining({ count: 3, camera: true }))
})

test('masks amounts and names in the questions before deleting them', async () => {
  useUserStore().setHideAssets(true)
  useUserStore().setUserHideName(true)
  const id = await createPolicy()
  await uploadPolicyAttachment(id, storeFile(new File(['x'], 'policy.pdf')))
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  const question = async (button: string) => {
    await press(button)
    const dialog = openLayers.dialogs.at(-1)!
    dialog.close({ confirm: false, content: '' })
    return dialog.content
  }
  expect(await question('删除')).toBe('确定删除「po***pdf」？删除后无法恢复。')
  await press('补录')
  await settle()
  expect(await question('删除第 1 行')).toBe('将删除「****」，此操作无法撤销。')
})

test('dates an attachment that is uploaded early in the morning to that day', async () => {
  vi.setSystemTime(new Date('2026-12-23T07:00:00+08:00'))
  const id = await createPolicy()
  installPhoneHost({
    ...host,
    chooseFile: async () => ({
      path: storeFile(new File(['x'], 'policy.pdf')),
      name: 'policy.pdf',
      size: 1,
    }),
  })
  page = await openPage(`subpages/insurance/detail?id=${id}`, Detail)
  await settle(2000)
  await press('上传附件 ›')
  await settle(2000)
  expect(document.body.textContent).toContain('2026-12-23下载')
})
