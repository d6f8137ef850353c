import { computed, shallowRef, watch } from 'vue'
import { useChartPreview } from '@/components/charts/chart-preview/useChartPreview'
import { findChart } from '@/components/charts/findChart'
import { useAnswer } from '@/composables/useAnswer'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { useWrite, type Once } from '@/composables/useWrite'
import { createChart, deleteChart, getCharts, updateChart } from '@/records/charts'
import { getPortfolios } from '@/records/portfolios'
import { getTagTypes } from '@/records/tags'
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
import { ontoLatest } from '@/utils/ontoLatest'
import { showSuccess } from '@/utils/toast'

export const steps = [
  { title: '数据范围', label: '范围' },
  { title: '图表类型', label: '类型' },
  { title: '维度与标签', label: '配置' },
  { title: '预览与命名', label: '预览' },
]
const last = steps.length - 1

/** A chart defined step by step: a new one, or the one with this id anew. */
export function useWizard(id: string | undefined) {
  const step = shallowRef(0)
  const form = shallowRef<ChartForm>(emptyForm)

  const charts = useAnswer(getCharts, () => (id ? {} : undefined))
  const isKnown = shallowRef(!id)
  let before = emptyForm
  watch(
    charts.data,
    (known) => {
      const chart = known?.find((each) => each.id === id)
      // What the user has changed since stays.
      if (!chart || isKnown.value) return
      before = form.value = readChart(chart)
      isKnown.value = true
    },
    { immediate: true },
  )

  const types = useAnswer(getTagTypes)
  const portfolios = useAnswer(getPortfolios)
  const allTypes = computed(() => types.data.value ?? [])

  const proposedName = computed(() => defaultChartName(form.value, allTypes.value))
  /** A name says nothing of what is drawn. */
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

  const { write, isTaken } = useWrite({ single: true })
  const leaveLater = useLeaveLater()

  /** What was left alone is saved as others have it by now. */
  async function catchUp() {
    const chart = (await charts.renew()).find((each) => each.id === id)
    if (!chart) return
    const latest = readChart(chart)
    form.value = ontoLatest(latest, before, form.value, chartChoices)
    before = latest
  }

  async function save() {
    const stored = await write(async () => {
      if (id) await catchUp()
      const { name } = form.value
      const draft = toDraft(form.value, name.trim() ? name : proposedName.value)
      if (!draft) return undefined
      const { scenario, target_type, chart_type } = draft
      return {
        name: '图表',
        draft,
        send: async (once) =>
          id ? call(updateChart, { id, body: draft }, once) : call(createChart, { body: draft }, once),
        ...(!id && {
          findSame: () => findChart(draft),
          takeBack: (made: { id: string }, once: Once) => call(deleteChart, { id: made.id }, once),
        }),
        refused: '保存失败，请重试',
        onStored: () => id || analytics.track('chart_custom_create', { scenario, target_type, chart_type }),
      }
    })
    if (!stored) return
    showSuccess('保存成功')
    leaveLater()
  }

  return {
    step,
    form,
    /** A new chart waits for none. */
    charts: id ? charts : { ...charts, data: shallowRef([]) },
    isKnown,
    portfolios,
    portfolioTypes: computed(() => portfolioTypes(allTypes.value)),
    groupingTypes: {
      ...types,
      data: computed(() => types.data.value && groupingTypes(types.data.value, form.value.target_type)),
    },
    proposedName,
    previewed,
    preview,
    isComplete,
    isSaving: isTaken,
    goOn() {
      if (!isComplete.value || isTaken.value) return
      if (step.value === last) void save()
      else step.value += 1
    },
  }
}
