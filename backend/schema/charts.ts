import type { ChartDraft } from '../../src/api/charts'
import type { TagValue } from '../../src/api/tags'

export type StoredChart = Omit<ChartDraft, 'time_range'> & {
  id: string
  sort_order: number
  is_hidden: boolean
  /** The ids of the chart's categories. */
  chart_tags: string[]
}

export type StoredCategory = Required<Pick<TagValue, 'id' | 'value' | 'color' | 'order'>>
