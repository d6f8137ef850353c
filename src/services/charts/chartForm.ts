import type { ChartDefinition, ChartDraft, ChartScenario, ChartType, HierarchyLevel } from '@/api/charts'
import type { AssetScope } from '@/api/scope'
import type { TagType } from '@/api/tags'
import { scopesOf } from '@/services/tags/tags'
import type { LinkedFields } from '@/utils/mergeEdits'
import { shortName } from './charts'
import { isLevelOptional, levelsOf, type ChartKind } from './families'
import { everything, isScopeComplete, readScope } from './scope'

type Level = Required<Pick<HierarchyLevel, 'tag_type_id' | 'name'>>

/** The form for a chart. Fields are empty until the user chooses. */
export interface ChartForm {
  name: string
  scenario: ChartScenario | ''
  chart_type: ChartType | ''
  target_type: 'asset' | 'portfolio' | ''
  tag_type_id: string
  selected_tag_value_ids: string[]
  advanced_config: ChartDraft['advanced_config']
  scope: AssetScope
  /** Always six, from the top level down. Levels that the user hasn't chosen are empty. */
  levels: Level[]
}

const places = 6
export const maxLines = 5
const noLevel: Level = { tag_type_id: '', name: '' }
const noLevels: Level[] = Array.from({ length: places }, () => noLevel)

/** The chart's content is merged as a whole, apart from its name and scope. */
export const chartChoices: LinkedFields<ChartForm> = [
  [
    'scenario',
    'chart_type',
    'target_type',
    'tag_type_id',
    'selected_tag_value_ids',
    'advanced_config',
    'levels',
  ],
]

export const emptyForm: ChartForm = {
  name: '',
  scenario: '',
  chart_type: '',
  target_type: '',
  tag_type_id: '',
  selected_tag_value_ids: [],
  advanced_config: null,
  scope: everything,
  levels: noLevels,
}

export function readChart(chart: ChartDefinition): ChartForm {
  const { advanced_config: config } = chart
  const hierarchy = levelsOf(chart.chart_type) ? (config?.hierarchy ?? []) : []
  const needsStyle = chart.chart_type === 'sunburst' && !config?.style
  return {
    name: chart.name,
    scenario: chart.scenario,
    chart_type: chart.chart_type,
    target_type: chart.target_type ?? '',
    tag_type_id: chart.tag_type_id ?? '',
    selected_tag_value_ids: chart.selected_tag_value_ids ?? [],
    advanced_config: needsStyle ? { ...config, style: 'hollow' } : (config ?? null),
    scope: readScope(chart.scope),
    levels: noLevels.map((none, index) => {
      const { tag_type_id, name = '' } = hierarchy[index] ?? none
      return { tag_type_id, name }
    }),
  }
}

/** The tag types by which a chart can group its data. */
export const groupingTypes = (types: TagType[], target: ChartForm['target_type']): TagType[] =>
  types.filter((type) => {
    const scopes = scopesOf(type)
    const isInScope = !scopes.length || scopes.includes(target)
    return type.is_enabled !== false && (!type.usage || type.usage === 'analysis') && isInScope
  })

export const portfolioTypes = (types: TagType[]): TagType[] =>
  types.filter((type) => type.is_enabled !== false && scopesOf(type).includes('portfolio'))

/** Changes the style of the chart, but not its data. */
export function chooseStyle(form: ChartForm, { chart_type, style }: ChartKind): ChartForm {
  const { style: _former, ...config } = form.advanced_config ?? {}
  const advanced_config = style ? { ...config, style } : Object.keys(config).length ? config : null
  return { ...form, chart_type, advanced_config }
}

/** Changes the type of the chart. The grouping is reset if it doesn't fit the new type. */
export function chooseKind(form: ChartForm, scenario: ChartScenario, kind: ChartKind): ChartForm {
  const chosen = { ...chooseStyle(form, kind), scenario }
  return levelsOf(kind.chart_type)
    ? { ...chosen, tag_type_id: '', selected_tag_value_ids: [] }
    : { ...chosen, levels: noLevels }
}

/** Changes what the chart counts, and resets its grouping. */
export const chooseTarget = (form: ChartForm, target_type: 'asset' | 'portfolio'): ChartForm =>
  target_type === form.target_type
    ? form
    : { ...form, target_type, tag_type_id: '', selected_tag_value_ids: [], levels: noLevels }

/** Changes the tag type, and deselects the tags of the former one. */
export const chooseGrouping = (form: ChartForm, tag_type_id: string): ChartForm =>
  tag_type_id === form.tag_type_id ? form : { ...form, tag_type_id, selected_tag_value_ids: [] }

const shownLevels = ({ chart_type, levels }: ChartForm) => levels.slice(0, levelsOf(chart_type))

/** Moves the tag type if a level that the chart's type doesn't show has it. */
export const chooseLevel = (form: ChartForm, index: number, level: Level): ChartForm => ({
  ...form,
  levels: form.levels
    .map((other) => (other.tag_type_id === level.tag_type_id ? noLevel : other))
    .toSpliced(index, 1, level),
})

/** The tag types for a level: those that no other visible level has. */
export const levelTypes = (form: ChartForm, index: number, types: TagType[]): TagType[] =>
  types.filter(({ id }) =>
    shownLevels(form).every((level, other) => other === index || level.tag_type_id !== id),
  )

/** The tags drawn as lines. None for a composition, which contains all tags; the form keeps them for a trend. */
export const chosenLines = ({ scenario, selected_tag_value_ids }: ChartForm) =>
  scenario === 'trend' ? selected_tag_value_ids : []

/** Selects or deselects a line; undefined if `maxLines` are selected already. */
export function toggleLine(form: ChartForm, id: string): ChartForm | undefined {
  const chosen = form.selected_tag_value_ids
  if (chosen.includes(id)) {
    return { ...form, selected_tag_value_ids: chosen.filter((each) => each !== id) }
  }
  return chosen.length < maxLines ? { ...form, selected_tag_value_ids: [...chosen, id] } : undefined
}

/** Whether the chart's target and grouping have been chosen. */
export function isGrouped(form: ChartForm): boolean {
  const { chart_type, scenario, tag_type_id, selected_tag_value_ids: lines, target_type } = form
  if (!chart_type || !target_type) return false
  if (levelsOf(chart_type)) {
    return shownLevels(form).every(
      ({ tag_type_id: id }, index) => id || isLevelOptional(chart_type, index + 1),
    )
  }
  return Boolean(tag_type_id) && (scenario !== 'trend' || lines.length > 0)
}

export const isFormComplete = (form: ChartForm) => isScopeComplete(form.scope) && isGrouped(form)

/** The request to send, without gaps between the levels. The first level is also sent as the chart's grouping. */
export function toDraft(form: ChartForm, name: string): ChartDraft | undefined {
  const { scenario, chart_type, target_type, levels: _levels, ...rest } = form
  if (!scenario || !chart_type || !target_type) return undefined
  const draft: ChartDraft = {
    ...rest,
    name,
    scenario,
    chart_type,
    target_type,
    selected_tag_value_ids: chosenLines(form),
    time_range: '3m',
  }
  if (!levelsOf(chart_type)) return draft
  const hierarchy = shownLevels(form)
    .filter(({ tag_type_id }) => tag_type_id)
    .map((level, index) => ({ level: index + 1, ...level }))
  return {
    ...draft,
    tag_type_id: hierarchy[0]?.tag_type_id ?? '',
    advanced_config: { ...form.advanced_config, hierarchy },
  }
}

const maxSubjectLength = 40

export function defaultChartName(form: ChartForm, types: TagType[]): string {
  const isLayered = levelsOf(form.chart_type) > 0
  const levels = shownLevels(form).flatMap(({ name }) => name || [])
  const grouping = types.find(({ id }) => id === form.tag_type_id)?.name
  const subject = isLayered ? levels.join('·') || '层级' : grouping || '图表'
  return shortName(subject, maxSubjectLength) + (form.scenario === 'trend' ? '趋势' : '构成')
}
