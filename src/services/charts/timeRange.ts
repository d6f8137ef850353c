import type { TimeRange } from '@/api/charts'
import { storage } from '@/utils/storage'

export interface TimeRangeOption {
  label: string
  value: TimeRange
}

export const timeRangeOptions: TimeRangeOption[] = [
  { label: '近7天', value: '7d' },
  { label: '近1月', value: '1m' },
  { label: '近3月', value: '3m' },
  { label: '近6个月', value: '6m' },
  { label: '今年', value: 'ytd' },
  { label: '近1年', value: '1y' },
  { label: '近2年', value: '2y' },
  { label: '近3年', value: '3y' },
  { label: '近5年', value: '5y' },
  { label: '近10年', value: '10y' },
  { label: '全部', value: 'all' },
]

/** The charts that remember their range. */
export type TimeRangeScope =
  | 'profit_trend'
  | 'analysis_custom'
  | 'asset_pnl'
  | 'asset_quote'
  | 'asset_yield'
  | 'asset_market_value'
  | 'index_cost'

function readMemory(): Partial<Record<string, string>> {
  const memory: unknown = storage.get('time_range_memory')
  return memory && typeof memory === 'object' && !Array.isArray(memory) ? { ...memory } : {}
}

/** The remembered range, if the page still offers it. */
export function readRememberedTimeRange(
  scope: TimeRangeScope,
  allowed: readonly TimeRange[],
  fallback: TimeRange,
): TimeRange {
  try {
    const remembered = readMemory()[scope]
    return allowed.find((range) => range === remembered) ?? fallback
  } catch {
    return fallback
  }
}

export function rememberTimeRange(scope: TimeRangeScope, value: TimeRange): void {
  try {
    const memory = readMemory()
    if (memory[scope] !== value) storage.set('time_range_memory', { ...memory, [scope]: value })
  } catch {
    // Ignore the error, as the page also works without a remembered range.
  }
}
