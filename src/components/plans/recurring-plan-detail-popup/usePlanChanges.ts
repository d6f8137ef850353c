import { onBeforeUnmount } from 'vue'
import { deletePlan, previewResume, updatePlan, type RecurringPlan } from '@/api/plans'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { showDialog, type DialogOptions } from '@/platform/dialogs'
import { usePage } from '@/platform/pageLifecycle'
import type { PlanAction } from '@/services/plans/plans'
import { call } from '@/utils/call'

async function resumeText({ id }: RecurringPlan): Promise<string> {
  const { next_execute_date: date } = await call(previewResume, { id }, { errorDisplay: 'silent' }).catch(
    () => ({ next_execute_date: null }),
  )
  const first = date
    ? `恢复后将从下次执行日（${date}）开始继续定投，非交易日自动顺延。`
    : '恢复后将从恢复当天重新排期继续定投。'
  return `${first}\n\n暂停/终止期间错过的期次不会补做，按恢复当天重新排期。`
}

const questions: Record<PlanAction, (plan: RecurringPlan) => DialogOptions | Promise<DialogOptions>> = {
  pause: () => ({
    title: '暂停定投',
    content:
      '暂停后不会产生新的定投记录，已排期在途的定投记录仍会按计划成交（不会取消）。\n\n恢复时从恢复当天重新开始，暂停期间的定投不会补做；如需取消在途定投，可到定投记录里手动撤销。',
  }),
  resume: async (plan) => ({ title: '恢复定投', content: await resumeText(plan), confirmText: '确认恢复' }),
  terminate: () => ({
    title: '终止定投',
    content:
      '终止后不会产生新的定投，已排期在途的定投仍会按计划成交（不会取消）。\n如需取消在途定投，可到定投记录里手动撤销。\n\n终止后仍可恢复，只是提供删除入口。确认终止？',
    confirmText: '终止',
    danger: true,
  }),
  delete: () => ({
    title: '删除定投计划',
    content: '删除仅移除该定投计划，不会删除它已产生的定投记录和交易记录，历史数据完整保留。\n\n确定删除？',
    confirmText: '删除',
    danger: true,
  }),
}
const failures: Record<PlanAction, string> = {
  pause: '暂停失败',
  resume: '恢复失败',
  terminate: '终止失败',
  delete: '删除失败',
}
const statuses = { pause: 'paused', resume: 'active', terminate: 'terminated' } as const

/** Pauses, resumes, ends and deletes plans, after the user has confirmed. */
export function usePlanChanges() {
  const { mutate, isSaving } = useMutation()
  const { visible } = usePage()
  let isClosed = false
  onBeforeUnmount(() => (isClosed = true))

  async function change(action: PlanAction, plan: RecurringPlan): Promise<void> {
    const question = await questions[action](plan)
    // The user may have left while the next date was loading.
    if (isClosed || !visible.value) return
    const { confirm } = await showDialog(question)
    if (!confirm) return
    const send = (context: MutationContext) =>
      action === 'delete'
        ? call(deletePlan, { id: plan.id }, context)
        : call(updatePlan, { id: plan.id, body: { status: statuses[action] } }, context)
    await mutate({ name: '定投计划', draft: [action, plan.id], send, errorText: failures[action] })
  }

  return { change, isSaving }
}
