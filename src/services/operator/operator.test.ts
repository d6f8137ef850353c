import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OperatorThread } from '@/api/feedback'
import type { AdminTask, AppVersionRecord, DashboardStats } from '@/api/operator'
import { expectConsole } from '../../../tests/expectConsole'
import { activeUsersChart, newUsersChart, todaysFigures } from './dashboard'
import { deviceFacts, handledMeanwhile, withLink } from './feedback'
import { groupChoices, lastDays, matchingTasks, runTimes, triggerQuestion } from './tasks'
import {
  channelChoices,
  emptyVersion,
  fillFromPhone,
  identityChanges,
  readHandedVersion,
  versionDraft,
  versionForm,
  versionProblem,
  type VersionForm,
} from './versions'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T08:30:00+08:00') })
  expectConsole('解析版本数据失败')
})
afterEach(() => {
  vi.useRealTimers()
})

const task = (name: string, group?: string, more: Partial<AdminTask> = {}): AdminTask => ({
  name,
  display_name: `任务${name}`,
  description: '',
  group,
  schedule: '每天 00:05',
  enabled: true,
  triggerable: true,
  ...more,
})
const tasks = [task('sync_A', '数据同步'), task('b'), task('c', '估值更新'), task('d', '实验')]

test('groups tasks in a fixed order, and finds them by all known texts', () => {
  expect(groupChoices(tasks).map(({ label }) => label)).toEqual([
    '全部 4',
    ...['估值更新1', '数据同步1', '其他1', '实验1'],
  ])
  const found = (keyword: string, group = '') => matchingTasks(tasks, keyword, group).map(({ name }) => name)
  expect(found(' SYNC_a ')).toEqual(['sync_A'])
  expect(found('', '其他')).toEqual(['b'])
  expect(found('其他')).toEqual([])
  expect(found('  ')).toHaveLength(4)
})

test('the question before a task explains what it does, and names it', () => {
  const again = { name: 'again', label: '重算', confirm_desc: '要等一会儿' }
  expect(triggerQuestion(task('a', '', { description: '同步' }))).toMatchObject({
    title: '执行: 任务a',
    content: '确定要立即执行该任务吗？\n同步\n任务ID：a',
  })
  expect(triggerQuestion(task('a'), again)).toMatchObject({
    title: '重算：任务a',
    content: '确定要执行「重算」吗？\n要等一会儿\n任务ID：again',
  })
})

test('ranges consist of calendar days, and a run shows its known times', () => {
  expect([lastDays(0), lastDays(1), lastDays(3)]).toEqual([
    { start: '', end: '' },
    { start: '2026-03-10', end: '2026-03-10' },
    { start: '2026-03-08', end: '2026-03-10' },
  ])
  const run = { log_id: '1', job_id: 'a', job_name: 'a', status: 'success' } as const
  const times = { trigger_source_display: '', scheduled_at: '', executed_at: '08:00' }
  expect(runTimes({ ...run, ...times })).toEqual(['开始 08:00'])
  expect(runTimes({ ...run, ...times, completed_at: '08:01', duration_ms: 61_000 })).toEqual([
    ...['开始 08:00', '结束 08:01', '1分01秒'],
  ])
})

test('shows numbers of users in full or with 万, also for the last point of each line', () => {
  const figures = { totalUsers: 123_456, newUsers: 9_999, dau: 999, wau: 10_000 }
  const stats = {
    today: figures,
    trends: { dates: ['03-09', '03-10'], newUsers: [3, 1500], dau: [], wau: [1, 2], mau: [5, 6] },
  } as unknown as DashboardStats
  expect(todaysFigures(stats).map(({ figure }) => figure)).toEqual(['12.3万', '9,999', '999', '1.0万', '0'])
  const marks = [activeUsersChart(stats), newUsersChart(stats)].flatMap(({ data }) =>
    data.series.map(({ markPoint }) => markPoint),
  )
  expect(marks).toMatchObject([
    ...[undefined, { label: { formatter: '2' } }, { label: { formatter: '6' } }],
    { label: { formatter: '1,500' }, data: [{ coord: ['03-10', 1500] }] },
  ])
})

const filled: VersionForm = {
  ...emptyVersion(),
  platform: 'android',
  versionName: ' 1.2.0 ',
  build: '120',
  changelog: ' 修复',
}
test.each<[Partial<VersionForm>, string | undefined]>([
  [{}, undefined],
  [{ platform: '' }, '请选择平台'],
  [{ versionName: ' ' }, '请输入版本名称'],
  [{ build: '' }, '请输入构建号'],
  [{ build: '1.5' }, '构建号须为正整数'],
  [{ changelog: '' }, '请输入更新内容'],
  [{ detailUrl: 'help.example.com/a' }, '链接格式不正确'],
  [{ detailUrl: 'https://help.example.com/a b' }, '链接格式不正确'],
  [{ detailUrl: ' HTTPS://help.example.com/a ' }, undefined],
])('a version with %o', (change, expected) => {
  expect(versionProblem({ ...filled, ...change })?.text).toBe(expected)
})

test('edits a version from the list, and names changes of its identity', () => {
  const draft = versionDraft({ ...filled, title: ' ', detailUrl: ' ' })
  expect(draft).toMatchObject({ version_name: '1.2.0', build: 120, title: null, detail_url: null })
  expect([draft.changelog, draft.channels]).toEqual([' 修复', null])

  const stored = { ...draft, id: 'a', channels: '["oppo","lab"]' } as unknown as AppVersionRecord
  const form = versionForm(readHandedVersion(JSON.stringify(stored))!)
  expect(form.channels).toEqual(['oppo', 'lab'])
  expect(channelChoices(form.channels).at(-1)).toEqual({ value: 'lab', label: 'lab' })
  expect([undefined, '{', 'null', {}].map(readHandedVersion)).toEqual(Array(4).fill(undefined))

  expect(identityChanges(draft, versionDraft({ ...filled, changelog: 'x' }))).toEqual([])
  const other = versionDraft({ ...filled, platform: 'all', build: '121' })
  expect(identityChanges(draft, other)).toEqual(['平台：Android → 全平台', '构建号：120 → 121'])
})

test("fills in the phone's own version", () => {
  const phone = { platform: 'harmony', versionName: '1.0.0', build: 0 } as const
  expect(fillFromPhone(phone, 'huawei')).toEqual({
    filled: { platform: 'harmony', versionName: '1.0.0', build: '', channels: ['huawei'] },
    message: '仅获取到部分信息（无构建号）',
  })
  expect(fillFromPhone({ ...phone, build: 100 }, '').message).toBe('已填充当前设备信息')
})

test.each([
  [undefined, []],
  ['{"model":"P1","build":3}', [['model', 'P1'], ['build', '3']]], // prettier-ignore
  ['安卓手机', [['信息', '安卓手机']]],
  [{ brand: 'X' }, [['brand', 'X']]],
])('describes a phone with %o', (info, expected) => {
  expect(deviceFacts(info)).toEqual(expected)
})

test('puts a link on a line of its own', () => {
  expect(['', '见', '见\n'].map((text) => withLink(text, ' 教程 ', ' https://a.b '))).toEqual([
    '[教程](https://a.b)',
    '见\n[教程](https://a.b)',
    '见\n[教程](https://a.b)',
  ])
})

test.each([
  ['nothing new', {}, undefined],
  ['what is wanted', { status: 'processed' }, undefined],
  ['another end', { status: 'ignored', admin_remark: '重复' }, '刚刚改为“已忽略”，处理意见是“重复”。'],
  ['a word of the user', { last_reply_type: 'user', replies: [{ content: '还是不行' }] }, '“还是不行”'],
])('warns an operator who closes a feedback about %s', (_, change, expected) => {
  const seen = { status: 'pending', admin_remark: '', last_reply_type: null } as const
  const now = { ...seen, replies: [], ...change } as unknown as OperatorThread
  const question = handledMeanwhile(seen, now, { status: 'processed', admin_remark: '' })
  if (expected) expect(question).toContain(expected)
  else expect(question).toBeUndefined()
})
