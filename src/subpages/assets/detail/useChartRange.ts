import { computed, shallowRef } from 'vue'
import type { TimeRange } from '@/api/charts'
import { useDesensitize } from '@/composables/useDesensitize'
import { assetRanges } from '@/services/assets/chartRange'
import type { ChartLook } from '@/services/assets/historyChart'
import { readRememberedTimeRange, rememberTimeRange, type TimeRangeScope } from '@/services/charts/timeRange'
import { useThemeStore } from '@/stores/theme'

/** The time range of a chart, stored on the device for all assets. */
export function useChartRange(scope: TimeRangeScope, fallback: TimeRange) {
  const shown = shallowRef(readRememberedTimeRange(scope, assetRanges, fallback))
  const range = computed({
    get: () => shown.value,
    set(value) {
      shown.value = value
      rememberTimeRange(scope, value)
    },
  })
  return { range, showOnce: (value: TimeRange) => void (shown.value = value) }
}

export function useChartLook() {
  const theme = useThemeStore()
  const { desensitizeLevel, maskFormatted } = useDesensitize()
  return computed<ChartLook>(() => {
    // Recalculates the chart when the user changes how much is masked.
    void desensitizeLevel.value
    return { isDark: theme.dataTheme === 'dark', mask: maskFormatted }
  })
}
