import { computed, shallowRef, watch } from 'vue'
import { createChart, deleteChart, getCharts, updateChart } from '@/api/charts'
import { getPortfolios } from '@/api/portfolios'
import { getTagTypes } from '@/api/tags'
import { useChartPreview } from '@/components/charts/chart-preview/useChartPreview'
import { findChart } from '@/components/charts/findChart'
import { combineQueries } from '@/composables/combineQueries'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import {
  chartChoices,
  defaultChartName,
  emptyForm,
  groupingTypes,
  isGrouped,
  portfolioTypes,
  readChart,
  toDraft,
  type ChartForm,
} from '@/services/charts/chartForm'
import { isScopeComplete } from '@/services/charts/scope'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { trackEdits } from '@/utils/mergeEdits'
import { showSuccess } from '@/utils/toast'

export const steps = [
  { title: '数据范围', label: '范围' },
  { title: '图表类型', label: '类型' },
  { title: '维度与标签', label: '配置' },
  { title: '预览与命名', label: '预览' },
]
const last = steps.length - 1

/** The state of the wizard for a new chart, or for the chart with the given id. */
export function useWizard(id: string | undefined) {
  const step = shallowRef(0)
  const form = shallowRef<ChartForm>(emptyForm)

  const charts = useQuery(getCharts, () => (id ? {} : undefined))
  const isKnown = shallowRef(!id)
  let edits = trackEdits(emptyForm, chartChoices)
  watch(
    charts.data,
    (list) => {
      const chart = list?.find((each) => each.id === id)
      // Don't overwrite the user's changes with a refetched chart.
      if (!chart || isKnown.value) return
      form.value = readChart(chart)
      edits = trackEdits(form.value, chartChoices)
      isKnown.value = true
    },
    { immediate: true },
  )

  const types = useQuery(getTagTypes)
  const portfolios = useQuery(getPortfolios)
  const allTypes = computed(() => types.data.value ?? [])

  const proposedName = computed(() => defaultChartName(form.value, allTypes.value))
  /**
   * The chart to preview. It has the default name instead of the typed one, so that typing doesn't refetch the
   * preview.
   */
  const previewed = computed(() =>
    step.value === last ? toDraft(form.value, proposedName.value) : undefined,
  )
  const preview = useChartPreview(() => previewed.value)

  const isComplete = computed(
    () =>
      [
        isScopeComplete(form.value.scope),
        Boolean(form.value.chart_type && form.value.scenario),
        isGrouped(form.value),
        preview.data.value !== undefined,
      ][step.value],
  )

  const { mutate, isSubmitDisabled } = useMutation({ single: true })
  const leaveLater = useLeaveLater()

  /** Merges the user's changes into the current chart, which another device may have changed. */
  async function mergeLatest() {
    const chart = (await charts.renew()).find((each) => each.id === id)
    if (chart) form.value = edits.mergeForSaving(readChart(chart), form.value)
  }

  async function save() {
    const stored = await mutate(async () => {
      if (id) await mergeLatest()
      const { name } = form.value
      const draft = toDraft(form.value, name.trim() ? name : proposedName.value)
      if (!draft) return undefined
      const { scenario, target_type, chart_type } = draft
      return {
        name: '图表',
        draft,
        send: async (context) =>
          id ? call(updateChart, { id, body: draft }, context) : call(createChart, { body: draft }, context),
        ...(!id && {
          findDuplicate: () => findChart(draft),
          undo: (made: { id: string }, context: MutationContext) =>
            call(deleteChart, { id: made.id }, context),
        }),
        errorText: '保存失败，请重试',
        onSuccess: () => id || analytics.track('chart_custom_create', { scenario, target_type, chart_type }),
      }
    })
    if (!stored) return
    showSuccess('保存成功')
    leaveLater()
  }

  return {
    step,
    form,
    /** For a new chart, don't wait for the list of stored charts. */
    charts: id ? charts : { ...charts, data: shallowRef([]) },
    isKnown,
    portfolios,
    /** The portfolios and tag types, from which the user chooses the chart's scope. */
    scopeChoices: combineQueries({ portfolios, types }),
    portfolioTypes: computed(() => portfolioTypes(allTypes.value)),
    groupingTypes: {
      ...types,
      data: computed(() => types.data.value && groupingTypes(types.data.value, form.value.target_type)),
    },
    proposedName,
    previewed,
    preview,
    isComplete,
    isSaving: isSubmitDisabled,
    goOn() {
      if (!isComplete.value || isSubmitDisabled.value) return
      if (step.value === last) void save()
      else step.value += 1
    },
  }
}
