import type {
  ChartAdvancedConfig,
  ChartChange,
  ChartDefinition,
  ChartDraft,
  HierarchyLevel,
} from '../../../src/api/charts'
import { targetKey } from '../../../src/api/chartTargets'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readNumber, readRecords, readText, type Body } from '../../input/body'
import type { StoredChart, StoredCategory } from '../../schema/charts'
import { knownValues, listTagTypes } from '../tags/tagTypes'
import { unclassified } from './parts'
import { readIds, readScope, scopeOfToday } from './scope'

const layers: Partial<Record<string, [fewest: number, most: number]>> = {
  sunburst: [2, 3],
  sankey: [2, 3],
  allocation_tree: [1, 6],
}
const maxLines = 5

/** The part of a chart's definition that affects its data. */
export type ChartContent = Omit<ChartDraft, 'name' | 'time_range'>

export const readDraft = (body: Body): Omit<ChartDraft, 'time_range'> => ({
  ...readDrawn(body),
  name: readText(body.name, '图表名称', 50).trim() || fail(422, '请输入图表名称'),
})

export function readDrawn(body: Body): ChartContent {
  const scenario = oneOf(body.scenario, ['composition', 'trend'], '分析场景')
  const types = {
    composition: ['pie', 'bar', 'sunburst', 'sankey', 'allocation_tree'],
    trend: ['line', 'area', 'bar'],
  } as const
  const chart_type = oneOf(body.chart_type, types[scenario], '图表类型')
  const advanced_config = readConfig(body.advanced_config)
  const isMonthly = scenario === 'trend' && chart_type === 'bar'
  if (isMonthly !== (advanced_config?.aggregation === 'monthly')) fail(422, '图表类型无效')
  const draft = {
    scenario,
    chart_type,
    advanced_config,
    target_type: oneOf(body.target_type, ['asset', 'portfolio'], '分析维度'),
    tag_type_id: readText(body.tag_type_id, '标签类型'),
    selected_tag_value_ids: readIds(body.selected_tag_value_ids ?? [], '标签值'),
    scope: readScope(readRecords([body.scope], '组合范围')[0]!),
  }
  const [minLayers, maxLayers] = layers[chart_type] ?? [0, 0]
  const levels = advanced_config?.hierarchy?.length ?? 0
  if (minLayers && (levels < minLayers || levels > maxLayers)) fail(422, '请选择图表的层级')
  if (!minLayers && !isMonthly && !draft.tag_type_id) fail(422, '请选择标签类型')
  const lines = draft.selected_tag_value_ids.length
  if (scenario === 'trend' && !isMonthly && (!lines || lines > maxLines)) {
    fail(422, `请选择 1 到 ${maxLines} 个标签值`)
  }
  return draft
}

function readConfig(value: unknown): ChartAdvancedConfig | null {
  if (value === null || value === undefined) return null
  const { style, aggregation, hierarchy, targets } = readRecords([value], '图表配置')[0]!
  return {
    ...(style !== undefined && { style: oneOf(style, ['hollow', 'solid'], '图表样式') }),
    ...(aggregation !== undefined && { aggregation: oneOf(aggregation, ['monthly'], '汇总方式') }),
    ...(hierarchy !== undefined && { hierarchy: readRecords(hierarchy, '图表层级').map(readLevel) }),
    ...(targets !== undefined && { targets: readTargets(targets) }),
  }
}

const readLevel = ({ tag_type_id, name }: Body, index: number): HierarchyLevel => ({
  level: index + 1,
  tag_type_id: readText(tag_type_id, '标签类型') || fail(422, '请选择标签类型'),
  name: readText(name, '标签类型'),
})

function readTargets(value: unknown): Record<string, number> {
  const targets = Object.entries(readRecords([value], '目标占比')[0]!).map(([path, share]) => {
    const target = readNumber(share, '目标占比')
    if (target === undefined || target < 0 || target > 100) fail(422, '请输入 0~100 的目标占比')
    return [path, target] as const
  })
  if (round(sum(targets.map(([, target]) => target)), 1) > 100) fail(422, '目标之和已超过 100%，请调整')
  return Object.fromEntries(targets)
}

export const requireChart = (account: Account, id: string): StoredChart =>
  account.get('charts', id) ?? fail(404, '图表不存在或已删除')

const sortedCharts = (account: Account) =>
  account.list('charts').sort((one, other) => one.sort_order - other.sort_order)

/** The charts of one category or all, in the user's order. Deleted tags are left out. */
export function listCharts(account: Account, categoryId?: string): ChartDefinition[] {
  const categories = new Map(listCategories(account).map((category) => [category.id, category]))
  const isKnown = knownValues(account)
  return sortedCharts(account)
    .map(({ chart_tags, ...chart }) => ({
      ...chart,
      selected_tag_value_ids: chart.selected_tag_value_ids.filter(isKnown),
      scope: scopeOfToday(account, chart.scope),
      tags_detail: chart_tags.flatMap((id) => {
        const { value, color } = categories.get(id) ?? {}
        return value === undefined ? [] : [{ id, value, color }]
      }),
    }))
    .filter(({ tags_detail }) => categoryId === undefined || tags_detail.some(({ id }) => id === categoryId))
}

/** New charts come first. */
export function addChart(account: Account, draft: Omit<ChartDraft, 'time_range'>, chart_tags: string[] = []) {
  const id = account.newId()
  const sort_order = (sortedCharts(account)[0]?.sort_order ?? 1) - 1
  account.put('charts', id, { ...draft, id, sort_order, is_hidden: false, chart_tags })
  return id
}

/** Missing fields stay unchanged. */
export function changeChart(account: Account, id: string, change: Body) {
  const chart = requireChart(account, id)
  const { is_hidden, chart_tags, ...drawn } = change as ChartChange & Body
  const categoryIds = listCategories(account).map((category) => category.id)
  account.put('charts', id, {
    ...chart,
    ...(Object.keys(drawn).length > 0 && readDraft({ ...chart, ...drawn })),
    ...(is_hidden !== undefined && { is_hidden: is_hidden === true }),
    ...(chart_tags !== undefined && {
      chart_tags: readIds(chart_tags, '图表标签').filter((tag) => categoryIds.includes(tag)),
    }),
  })
}

/**
 * Keeps the targets of renamed tags, as their keys contain names. `newNames`: by former name, without deleted tags. A tag
 * that gets the name of a deleted one keeps its own target.
 */
export function renameTargets(account: Account, tagTypeId: string, newNames: Map<string, string>) {
  const namesOf = new Map(
    listTagTypes(account).map(({ id, values }) => [id, [...values.map(({ value }) => value), unclassified]]),
  )
  for (const chart of account.list('charts')) {
    const { hierarchy = [], targets } = chart.advanced_config ?? {}
    const level = hierarchy.findIndex(({ tag_type_id }) => tag_type_id === tagTypeId)
    if (!targets || level < 0) continue
    const knownNames = hierarchy.map(({ tag_type_id }) => namesOf.get(tag_type_id) ?? [])
    const others: Record<string, number> = {}
    const renamed: Record<string, number> = {}
    for (const [key, target] of Object.entries(targets)) {
      const names = namesIn(key, knownNames) ?? key.split('.')
      const newName = newNames.get(names[level]!)
      if (newName === undefined) {
        others[key] = target
        continue
      }
      const newKey = targetKey(names.toSpliced(level, 1, newName))
      // Tags with the same name are one group in the chart.
      renamed[newKey] = sum([renamed[newKey], target])
    }
    const advanced_config = { ...chart.advanced_config, targets: { ...others, ...renamed } }
    account.put('charts', chart.id, { ...chart, advanced_config })
  }
}

/**
 * The names in a target's key. They may contain dots themselves, so the names on each level must be known. Undefined for
 * a key with former levels or deleted tags.
 */
function namesIn(key: string, [names = [], ...below]: string[][]): string[] | undefined {
  if (!below.length) return names.includes(key) ? [key] : undefined
  for (const name of names) {
    const rest = key.startsWith(targetKey([name, ''])) && namesIn(key.slice(name.length + 1), below)
    if (rest) return [name, ...rest]
  }
  return undefined
}

export function arrangeCharts(account: Account, list: unknown) {
  for (const { id, sort_order } of readRecords(list, '顺序')) {
    const chart = account.get('charts', id)
    // Skip charts that another device has deleted.
    if (chart) account.put('charts', chart.id, { ...chart, sort_order: readNumber(sort_order, '顺序') ?? 0 })
  }
}

export const listCategories = (account: Account): StoredCategory[] =>
  account.list('chart_categories').sort((one, other) => (one.order ?? 0) - (other.order ?? 0))

export const requireCategory = (account: Account, id: string): StoredCategory =>
  account.get('chart_categories', id) ?? fail(404, '分类不存在或已删除')

export function saveCategory(account: Account, id: string, body: Body) {
  const value = readText(body.value, '分类名称', 20).trim() || fail(422, '请输入分类名称')
  const color = readText(body.color, '颜色', 20)
  if (!/^#[0-9a-f]{6}$/i.test(color)) fail(422, '颜色格式有误')
  account.put('chart_categories', id, { id, value, color, order: readNumber(body.order, '顺序') ?? 0 })
}
