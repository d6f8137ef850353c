import { computed, shallowRef, watch } from 'vue'
import {
  getExecutionHistory,
  getTaskExecutionStatus,
  triggerAdminTask,
  type AdminTask,
  type AdminTaskAction,
} from '@/api/operator'
import { useMutation } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { showDialog, showToast } from '@/platform/dialogs'
import { activeRuns, triggerQuestion } from '@/services/operator/tasks'
import { call } from '@/utils/call'
import { showInfo, showSuccess } from '@/utils/toast'

const submitted = '已提交，结果见任务执行状态'

/** Runs tasks, and reports the result of those that were started on this page. */
export function useTaskRuns() {
  const status = useQuery(getTaskExecutionStatus, () => ({}), {
    pollWhile: (data) => activeRuns(data).length > 0,
  })
  const active = computed(() => activeRuns(status.data.value))
  const { mutate, isSaving } = useMutation()
  const starting = shallowRef('')
  const started = shallowRef<string[]>([])
  const isActive = (name: string) => active.value.some(({ job_id }) => job_id === name)

  async function run(task: AdminTask, action?: AdminTaskAction) {
    const name = action?.name || task.name
    if (isSaving.value || isActive(name)) return showToast({ title: '有任务正在执行中' })
    const result = await mutate({
      name: '这个任务',
      async check() {
        const { confirm } = await showDialog(triggerQuestion(task, action))
        if (confirm) starting.value = name
        return confirm
      },
      send: (context) => call(triggerAdminTask, { name }, context),
      errorText: '执行失败',
    })
    // If the status can't be refetched, don't watch the task: otherwise an earlier run's result would be shown.
    const isWatched = result && (await status.reload())
    starting.value = ''
    if (isWatched) started.value = [...started.value, name]
    else if (result) showInfo(submitted)
  }

  watch([started, active], () => {
    for (const name of started.value.filter((each) => !isActive(each))) {
      started.value = started.value.filter((each) => each !== name)
      void showResult(name)
    }
  })

  async function showResult(name: string) {
    const first = { page: 1, page_size: 10 }
    const history = await call(getExecutionHistory, first, { errorDisplay: 'silent' }).catch(() => undefined)
    const ended = history?.records.find(({ job_id }) => job_id === name)
    if (ended?.status === 'success') showSuccess('执行成功')
    else if (ended) showInfo(`执行失败：${ended.result_summary || '没有说明原因'}`)
    else showInfo(submitted)
  }

  return {
    active,
    /** The names of running and queued tasks. */
    busy: computed(() => new Set([starting.value, ...active.value.map(({ job_id }) => job_id)])),
    run,
  }
}
