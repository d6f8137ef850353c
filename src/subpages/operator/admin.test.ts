import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  getAdminFeedbackDetail,
  getAdminFeedbackList,
  replyAdminFeedback,
  sendFeedback,
} from '@/api/feedback'
import { getAdminVersions } from '@/api/operator'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import {
  closeApp,
  deliverResponses,
  loseResponse,
  network,
  openApp,
  replaceLostEntry,
  settle,
} from '../../../tests/signedInApp'
import FeedbackDetail from './feedback-detail/feedback-detail.vue'
import FeedbackList from './feedback-list/feedback-list.vue'
import Console from './index.vue'
import TaskList from './task-list/task-list.vue'
import TaskStatus from './task-status/task-status.vue'
import VersionForm from './version-form/version-form.vue'
import VersionList from './version-list/version-list.vue'

let page: VueWrapper

beforeEach(() => openApp('2026-12-23', '13900139000'))
afterEach(() => {
  page.unmount()
  closeApp()
})

const sendFeedbacks = async (count: number) => {
  for (let number = 1; number <= count; number++) {
    vi.setSystemTime(Date.now() + 1000)
    await call(sendFeedback, { body: { type: 'bug', content: `第${number}条` } })
  }
  return (await call(getAdminFeedbackList, { page: 1, size: 50, type: 'bug' })).items
}
const type = (text: string) => {
  const field = document.querySelector<HTMLTextAreaElement>('[role=dialog] textarea')!
  field.value = text
  field.dispatchEvent(new Event('input'))
}
const shownMessage = () => openLayers.toast?.title ?? openLayers.dialogs.at(-1)?.content

test('runs a task once, and only reports one that has ended as finished', async () => {
  page = await openPage('subpages/admin/task-list/task-list', TaskList)
  await settle()
  await press('重算持仓')
  openLayers.dialogs[0]!.close({ confirm: false, content: '' })
  await settle()
  // The next task can be started at once.
  await press('重算持仓')
  network.fault = (path) => (path.endsWith('/execution-status') ? 'held' : undefined)
  openLayers.dialogs[0]!.close({ confirm: true, content: '' })
  await settle()
  expect(network.requests.filter((path) => path.endsWith('/trigger'))).toHaveLength(1)
  expect(shownMessage()).toBeUndefined()
  network.fault = () => undefined
  await deliverResponses()
  await settle(2500)
  expect(shownMessage()).toBe('执行成功')

  // The result of the earlier run isn't shown for this one, whose result is unknown.
  network.fault = (path) => (path.endsWith('/execution-status') ? 'refused' : undefined)
  await press('重算持仓')
  openLayers.dialogs[0]!.close({ confirm: true, content: '' })
  await settle(1000)
  expect(shownMessage()).toBe('已提交，结果见任务执行状态')
})

test.each([
  ['feedback-list', FeedbackList, '暂无反馈数据'],
  ['version-list', VersionList, '暂无版本数据'],
  ['task-status', TaskStatus, '暂无执行记录'],
])('%s is empty if the service omits its list', async (name, component, text) => {
  setTransport(async () => Response.json({ code: 0, data: {} }))
  page = await openPage(`subpages/admin/${name}/${name}`, component)
  await settle()
  expect(page.text()).toContain(text)
})

test("doesn't say that there are no tasks if the running ones couldn't be loaded", async () => {
  network.fault = (path) => (path.endsWith('/execution-status') ? 'refused' : undefined)
  page = await openPage('subpages/admin/task-status/task-status', TaskStatus)
  await settle()
  expect(page.text()).toContain('暂无执行记录')
  expect(page.text()).not.toContain('暂无任务执行记录')
})

test('the start page shows the counts of feedback also if the service omits those of 0', async () => {
  setTransport(async () => Response.json({ code: 0, data: { need_handle: 2, processed: 5 } }))
  page = await openPage('subpages/admin/index', Console)
  await settle()
  expect(page.text()).toContain('需处理 2 | 处理中 0 | 已处理 5')
})

test('shows all other feedback after some of a long list was handled', async () => {
  await sendFeedbacks(27)
  page = await openPage('subpages/admin/feedback-list/feedback-list', FeedbackList)
  await settle()
  await press('全部状态')
  await press('处理中')
  await settle()
  expect(page.text()).toContain('暂无反馈数据')
  await press('处理中')
  await press('待处理')
  await settle()
  const rows = () => page.findAll('.feedback-row').map((row) => /第\d+条/.exec(row.text())?.[0])
  expect(rows()[0]).toBe('第27条')
  for (let count = 0; count < 3; count++) {
    await page.get('.feedback-row .handle').trigger('click')
    await press('已忽略')
    await press('确定')
    await settle(1000)
  }
  await press('加载更多')
  await settle()
  expect(rows().slice(0, 24)).toEqual(Array.from({ length: 24 }, (_, index) => `第${24 - index}条`))
})

test('a remark can be removed, and a refused reply remains in the form', async () => {
  const [thread] = await sendFeedbacks(1)
  page = await openPage(`subpages/admin/feedback-detail/feedback-detail?id=${thread!.id}`, FeedbackDetail)
  await settle()
  for (const remark of ['已复现', '']) {
    await press('处理')
    type(remark)
    await press('确定')
    await settle(1000)
    expect(await call(getAdminFeedbackDetail, { id: thread!.id })).toMatchObject({ admin_remark: remark })
  }
  await press('回复用户')
  type('下个版本修复')
  network.fault = (_, method) => (method === 'POST' ? 'refused' : undefined)
  await press('发送回复')
  await settle()
  expect(shownMessage()).toBe('回复失败')
  expect(document.querySelector<HTMLTextAreaElement>('[role=dialog] textarea')!.value).toBe('下个版本修复')
})

test("asks before overwriting another operator's change", async () => {
  const [thread] = await sendFeedbacks(1)
  const { id } = thread!
  page = await openPage(`subpages/admin/feedback-detail/feedback-detail?id=${id}`, FeedbackDetail)
  await settle()
  await press('回复用户')
  type('明天再看')
  await call(replyAdminFeedback, { id, reply: '已经修复' })
  await press('发送回复')
  await settle()
  expect(shownMessage()).toContain('管理员刚刚写道：“已经修复”')
  expect(page.find('ol').text()).toContain('已经修复')
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  expect((await call(getAdminFeedbackDetail, { id })).replies).toMatchObject([{ content: '已经修复' }])
  expect(document.querySelector<HTMLTextAreaElement>('[role=dialog] textarea')!.value).toBe('明天再看')
})

test('closes the form without saving if the version to edit is missing', async () => {
  const { items } = await call(getAdminVersions, { page: 1, page_size: 20 })
  page = await openPage(`subpages/admin/version-form/version-form?id=${items[0]!.id}`, VersionForm)
  expect(shownMessage()).toBe('没有找到要编辑的版本')
  await press('保存')
  await settle(2000)
  expect(network.requests.filter((path) => path.includes('/versions/'))).toEqual([])
  expect(currentLocation().path).toBe('pages/home/home')
})

test('replaces a version whose response was lost with the one that is then saved', async () => {
  page = await openPage('subpages/admin/version-form/version-form', VersionForm)
  await settle()
  const fill = (place: string, text: string) => {
    const field = document.querySelector<HTMLInputElement>(place)!
    field.value = text
    field.dispatchEvent(new Event('input'))
  }
  await press('请选择平台')
  await press('android')
  fill('[aria-label="版本名称"] input', '9.9.0')
  fill('[aria-label="构建号"] input', '9900')
  fill('textarea', '修复问题')
  await loseResponse('/versions', () => press('保存'))
  fill('[aria-label="版本名称"] input', '9.9.1')
  await press('保存')
  await settle(2000)
  // The build number exists already, because the version with the lost response was stored.
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await replaceLostEntry()
  const { items } = await call(getAdminVersions, { page: 1, page_size: 20 })
  expect(items.filter(({ build }) => build === 9900)).toMatchObject([{ version_name: '9.9.1' }])
})
