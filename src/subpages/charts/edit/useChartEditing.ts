import { computed, shallowRef, watch } from 'vue'
import { getCharts, updateChart, type ChartDraft } from '@/api/charts'
import { useMutation } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { showToast } from '@/platform/dialogs'
import { emitEvent, onEvent } from '@/platform/events'
import { navigateTo } from '@/platform/pages'
import {
  chartChoices,
  emptyForm,
  isFormComplete,
  readChart,
  toDraft,
  type ChartForm,
} from '@/services/charts/chartForm'
import { call } from '@/utils/call'
import { trackEdits } from '@/utils/mergeEdits'

/** The form for a stored chart. The preview page shows its changes and emits an event to save them. */
export function useChartEditing(id: string) {
  const charts = useQuery(getCharts, () => (id ? {} : undefined))
  const form = shallowRef<ChartForm>()
  /** The form as it was last loaded or saved, as JSON. */
  const stored = shallowRef('')
  let edits = trackEdits(emptyForm, chartChoices)
  function markStored(saved: ChartForm) {
    stored.value = JSON.stringify(saved)
    edits = trackEdits(saved, chartChoices)
  }
  watch(
    charts.data,
    (list) => {
      const chart = list?.find((each) => each.id === id)
      // Don't overwrite the user's changes with a refetched chart.
      if (!chart || form.value) return
      form.value = readChart(chart)
      markStored(form.value)
    },
    { immediate: true },
  )
  const storedForm = computed(() => (stored.value ? (JSON.parse(stored.value) as ChartForm) : undefined))

  const draft = computed(() => form.value && toDraft(form.value, form.value.name.trim()))
  const isComplete = computed(() => Boolean(form.value?.name.trim()) && isFormComplete(form.value!))

  let pending: ChartDraft | undefined
  async function preview() {
    if (!isComplete.value) return showToast({ title: '请完善必填项后再预览' })
    pending = draft.value
    if (!(await navigateTo('/subpages/analysis/preview/preview'))) showToast({ title: '打开预览失败' })
  }
  onEvent('chart-preview:ready', () => {
    if (pending) emitEvent('chart-preview:config', pending)
  })

  /** Merges the user's changes into the current chart, which another device may have changed. */
  async function mergeLatest() {
    const chart = (await charts.renew()).find((each) => each.id === id)
    if (!chart || !form.value) return
    const latest = readChart(chart)
    form.value = edits.mergeForSaving(latest, form.value)
    stored.value = JSON.stringify(latest)
  }

  // Locks this page's fields while saving, as the user may return from the preview meanwhile.
  const { mutate, isSaving } = useMutation({ form: true })
  onEvent('chart-preview:save', async () => {
    if (isSaving.value) return
    const result = await mutate(async () => {
      await mergeLatest()
      const { value: body } = draft
      return (
        body && {
          name: '图表',
          draft: body,
          send: (context) => call(updateChart, { id, body }, context),
          errorText: '保存失败，请重试',
        }
      )
    })
    if (result && form.value) markStored(form.value)
    emitEvent('chart-preview:save-result', { success: Boolean(result) })
  })

  /**
   * Whether the page for target percentages has saved them in the backend: yes if the user opened it from this page,
   * no if from the preview.
   */
  let areTargetsStored = false
  const withTargets = (one: ChartForm, targets: Record<string, number>): ChartForm => ({
    ...one,
    advanced_config: { ...one.advanced_config, targets },
  })
  onEvent('target-setting:save', (targets) => {
    if (!form.value) return false
    form.value = withTargets(form.value, targets)
    if (areTargetsStored && storedForm.value) {
      const latest = withTargets(storedForm.value, targets)
      form.value = edits.merge(latest, form.value)
      stored.value = JSON.stringify(latest)
    }
    // Targets that were set from the preview are part of the draft: update the preview.
    if (pending && draft.value) emitEvent('chart-preview:config', (pending = draft.value))
    return true
  })
  /** The chart's targets, and the options that determine its groups and thus which targets exist. */
  const targetsOf = (one: ChartForm | undefined) =>
    JSON.stringify([one?.chart_type, one?.levels, one?.scope, one?.advanced_config?.targets])
  function setTargets() {
    // The page for targets loads the stored chart.
    if (targetsOf(form.value) !== targetsOf(storedForm.value)) {
      return showToast({ title: '图表有改动，请先保存再设置目标' })
    }
    areTargetsStored = true
    void navigateTo('/subpages/analysis/target-setting/target-setting', {
      chartId: id,
      chartName: form.value?.name ?? '',
    })
  }

  return {
    charts,
    form,
    isComplete,
    isChanged: computed(() => JSON.stringify(form.value) !== stored.value),
    preview() {
      areTargetsStored = false
      return preview()
    },
    setTargets,
  }
}
