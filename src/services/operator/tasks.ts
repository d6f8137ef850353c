import { shiftDays } from '@/api/days'
import type { AdminTask, AdminTaskAction, TaskExecution, TaskExecutionStatus } from '@/api/operator'
import { formatDuration, getTodayString } from '@/utils/format'

/** The groups of tasks, in display order. Other groups come last. */
const knownGroups = ['估值更新', '快照与收益', '数据同步', '业务运营', '系统运维', '其他']

const groupOf = ({ group }: AdminTask) => group || '其他'

/** The options for filtering tasks by group; "" means all. */
export function groupChoices(tasks: AdminTask[]): { value: string; label: string }[] {
  const counts = new Map<string, number>()
  for (const task of tasks) counts.set(groupOf(task), (counts.get(groupOf(task)) ?? 0) + 1)
  const present = [...counts.keys()]
  const groups = [
    ...knownGroups.filter((group) => counts.has(group)),
    ...present.filter((group) => !knownGroups.includes(group)),
  ]
  return [
    { value: '', label: `全部 ${tasks.length}` },
    ...groups.map((group) => ({ value: group, label: `${group}${counts.get(group)}` })),
  ]
}

export function matchingTasks(tasks: AdminTask[], keyword: string, group: string): AdminTask[] {
  const searchText = keyword.trim().toLowerCase()
  return tasks.filter((task) => {
    const { display_name, name, description, category } = task
    const text = [display_name, name, description, task.group, category].map((part) => part ?? '').join(' ')
    return (!group || groupOf(task) === group) && text.toLowerCase().includes(searchText)
  })
}

/** The confirmation before a task or an action is started. */
export function triggerQuestion(task: AdminTask, action?: AdminTaskAction) {
  const title = task.display_name ?? ''
  const lines = action
    ? [`确定要执行「${action.label}」吗？`, action.confirm_desc]
    : ['确定要立即执行该任务吗？', task.description]
  return {
    title: action ? `${action.label}：${title}` : `执行: ${title}`,
    content: [...lines.filter(Boolean), `任务ID：${action?.name || task.name}`].join('\n'),
    confirmText: action ? '确定重算' : '确认执行',
    danger: action !== undefined,
  }
}

export const activeRuns = (status: TaskExecutionStatus | undefined): TaskExecution[] => [
  ...(status?.running ?? []),
  ...(status?.pending ?? []),
]

const statusLabels: Record<string, string> = {
  success: '成功',
  failed: '失败',
  timeout: '超时',
  pending: '等待中',
  running: '执行中',
}
const statusTones = {
  success: 'success',
  failed: 'danger',
  timeout: 'warning',
  pending: undefined,
  running: 'info',
} as const

export const runStatus = ({ status }: Pick<TaskExecution, 'status'>) => ({
  text: statusLabels[status] ?? status,
  tone: statusTones[status],
})

export const runTimes = ({ executed_at, completed_at, duration_ms }: TaskExecution): string[] => [
  ...(executed_at ? [`开始 ${executed_at}`] : []),
  ...(completed_at ? [`结束 ${completed_at}`] : []),
  ...(duration_ms ? [formatDuration(duration_ms)] : []),
]

export const historyRanges = [
  { value: 0, label: '全部' },
  ...[1, 2, 3, 7].map((days) => ({ value: days, label: `近${days}天` })),
]

/** The last `count` days, including today. */
export function lastDays(count: number): { start: string; end: string } {
  if (!count) return { start: '', end: '' }
  const today = getTodayString()
  return { start: shiftDays(today, 1 - count), end: today }
}
