import { deleteChart, updateChart, type ChartDefinition } from '@/api/charts'
import { useMutation } from '@/composables/useMutation'
import { showDialog } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { showSuccess } from '@/utils/toast'

/** Actions on one of the user's custom charts, for all pages that show charts. */
export function useChartActions() {
  const { mutate, isSaving } = useMutation()
  const editPage = '/subpages/analysis/edit/edit'

  const setHidden = ({ id }: ChartDefinition, is_hidden: boolean) =>
    mutate({
      name: '图表',
      draft: ['hide', id, is_hidden],
      send: (context) => call(updateChart, { id, body: { is_hidden } }, context),
      errorText: '设置失败',
    })

  return {
    isSaving,
    edit: ({ id }: ChartDefinition) => void navigateTo(editPage, { id }),
    view: ({ id }: ChartDefinition) => void navigateTo(editPage, { id, readonly: '1' }),
    async hide(chart: ChartDefinition) {
      analytics.track('chart_hide', { chart_id: chart.id, chart_name: chart.name })
      if (await setHidden(chart, true)) showSuccess('已隐藏')
    },
    show: (chart: ChartDefinition) => setHidden(chart, false),
    /** Deletes the chart after the user has confirmed; `onGone` runs once it is deleted. */
    async remove({ id, name, chart_type }: ChartDefinition, onGone: () => void) {
      const { confirm } = await showDialog({
        title: '确认删除',
        content: '确定要删除该图表吗？此操作不可撤销。',
        confirmText: '删除',
        danger: true,
      })
      if (!confirm) return
      await mutate({
        name: '图表',
        draft: ['delete', id],
        send: (context) => call(deleteChart, { id }, context),
        errorText: '删除失败',
        onSuccess: () => {
          analytics.track('chart_delete', { chart_id: id, chart_name: name, chart_type })
          // Here, as `onGone` may remove the card with this composable, and `mutate` then resolves to undefined.
          showSuccess('删除成功')
          onGone()
        },
      })
    },
  }
}
