/** The tools on home, on the me tab and in the feature centre, and their order. */

export type ToolGroupKey = 'analysis' | 'asset' | 'process' | 'other'

export interface FeatureTool {
  key: string
  group: ToolGroupKey
  name: string
  desc: string
  icon: string
  url: string
  /** If false, the tool isn't listed anywhere. */
  defaultVisible: boolean
  /** When the tool was added, for the "new" mark. */
  since?: string
  adminOnly?: boolean
  /** Set by `markNewTools`. */
  isNew?: boolean
  /** The tile that opens the feature centre. */
  isMore?: boolean
}

/** The user's order of tools. */
export interface HomeToolsConfig {
  /** The tools at the start of home's card. */
  visible?: string[]
  order?: string[]
  rowsPerPage?: number
}

export const toolGroups: { key: ToolGroupKey; name: string; desc?: string }[] = [
  { key: 'analysis', name: '分析工具', desc: '看数据、做分析' },
  { key: 'asset', name: '资产管理', desc: '记录与查看各类资产' },
  { key: 'process', name: '过程管理', desc: '计划、录入与提醒' },
  { key: 'other', name: '其他' },
]

type ToolRow = [
  key: string,
  group: ToolGroupKey,
  name: string,
  desc: string,
  icon: string,
  url: string,
  since?: string,
]

const toolRows: ToolRow[] = [
  [
    'daily_quote',
    'analysis',
    '今日行情',
    '持仓当日涨跌',
    'chart-line',
    '/subpages/daily-quote/index',
    '2026-11-08',
  ],
  ['rebalance', 'analysis', '资产配置', '目标配置·偏离监控', 'chart-pie', '/subpages/rebalance/index'],
  [
    'goal_account',
    'analysis',
    '目标账户',
    '给一笔钱定目标，看够没够',
    'money',
    '/subpages/goal-account/list',
    '2026-11-01',
  ],
  [
    'recurring',
    'process',
    '资产定投',
    '定投计划与记录',
    'time',
    '/subpages/transaction/recurring-center/recurring-center?tab=plans',
  ],
  [
    'index_cost',
    'analysis',
    '指数分析',
    '持仓指数一览与分析',
    'chart-analytics',
    '/subpages/index-cost/overview',
    '2026-09-18',
  ],
  [
    'pending_ledger',
    'process',
    '提前录入',
    '待确认与已完成',
    'bookmark',
    '/subpages/transaction/pending-transactions/pending-transactions',
    '2026-11-08',
  ],
  ['liability', 'asset', '负债管理', '房贷·车贷·借款', 'wallet', '/subpages/liability/manage/manage'],
  ['price_anchor', 'process', '价格锚点', '买卖点提醒', 'flag', '/subpages/monitor/price-anchor/index'],
  [
    'cash_account',
    'asset',
    '现金账户',
    '余额·计息·流水',
    'creditcard',
    '/subpages/cash/account',
    '2026-11-15',
  ],
  ['insurance', 'asset', '保单管理', '保单与缴费', 'file-safety', '/subpages/insurance/list', '2026-11-23'],
  [
    'valuation',
    'asset',
    '估值资产',
    '房产·车·收藏品',
    'chart-bubble',
    '/subpages/valuation/list',
    '2026-11-19',
  ],
]

export const featureCatalogue: FeatureTool[] = toolRows.map(([key, group, name, desc, icon, url, since]) => ({
  key,
  group,
  name,
  desc,
  icon,
  url,
  defaultVisible: true,
  since,
}))

const maxHomeTools = 20

/** The tools for home: the user's selection, followed by all others. */
export function resolveHomeToolKeys(
  config: HomeToolsConfig | null | undefined,
  tools: FeatureTool[] = featureCatalogue,
): string[] {
  const toolKeys = tools.map((tool) => tool.key)
  const lead = firstFilled(config?.visible, config?.order).filter((key) => toolKeys.includes(key))
  return [...lead, ...toolKeys.filter((key) => !lead.includes(key))].slice(0, maxHomeTools)
}

function firstFilled(...lists: unknown[]): string[] {
  return (lists.find((list) => Array.isArray(list) && list.length > 0) as string[] | undefined) ?? []
}

export function resolveHomeTools(
  config: HomeToolsConfig | null | undefined,
  tools: FeatureTool[] = featureCatalogue,
): FeatureTool[] {
  return resolveHomeToolKeys(config, tools).flatMap((key) => tools.find((tool) => tool.key === key) ?? [])
}

export function orderVisibleTools(
  config: HomeToolsConfig | null | undefined,
  tools: FeatureTool[] = featureCatalogue,
): FeatureTool[] {
  const order = Array.isArray(config?.order) ? config.order : []
  const positionOf = (tool: FeatureTool) => {
    const listed = order.indexOf(tool.key)
    return listed >= 0 ? listed : order.length + tools.indexOf(tool)
  }
  return tools.filter((tool) => tool.defaultVisible !== false).sort((a, b) => positionOf(a) - positionOf(b))
}

const minPerRow = 5

/** The number of tools per row, by minimum window width in pixels. */
const widerRows = [
  { width: 900, tools: 8 },
  { width: 700, tools: 6 },
]

export function getToolsPerRow(windowWidth: number, adaptive: boolean, minimum = minPerRow): number {
  if (!adaptive || !Number.isFinite(windowWidth) || windowWidth <= 0) return minimum
  const row = widerRows.find(({ width }) => windowWidth >= width)
  return Math.max(row?.tools ?? minimum, minimum)
}

/** Whether the layout is wide enough to show all tools without pages. */
export function isWideToolsLayout(enabled: boolean, perRow: number, defaultPerRow = minPerRow): boolean {
  return enabled && Number.isFinite(perRow) && perRow > defaultPerRow
}

export function normalizeRowsPerPage(value: unknown): 1 | 2 {
  const rows = typeof value === 'number' || typeof value === 'string' ? Math.trunc(Number(value)) : 1
  return rows === 2 ? 2 : 1
}

export function getToolRowsPerPage(config: HomeToolsConfig | null | undefined): 1 | 2 {
  return normalizeRowsPerPage(config?.rowsPerPage)
}

export function chunkTools<T>(tools: T[], pageSize: unknown = minPerRow): T[][] {
  const whole = Math.trunc(Number(pageSize))
  const size = Number.isFinite(whole) && whole > 0 ? whole : minPerRow
  return Array.from({ length: Math.ceil(tools.length / size) }, (_, page) =>
    tools.slice(page * size, (page + 1) * size),
  )
}
