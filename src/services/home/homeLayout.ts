/** The cards and settings of home, and how to convert layouts of former versions. */

export const homeModuleKeys = {
  PRICE_ANCHOR: 'price_anchor',
  TREND: 'trend',
  DISTRIBUTION: 'distribution',
  TOP_ASSETS: 'top_assets',
  CONFIGURATION: 'configuration',
  PROFIT: 'profit',
  DIVIDEND_BRIEF: 'dividend_brief',
  PINNED_CHARTS: 'pinned_charts',
  LIABILITY: 'liability',
  HOME_TOOLS: 'home_tools',
} as const

export type HomeModuleKey = (typeof homeModuleKeys)[keyof typeof homeModuleKeys]

export interface HomeModule {
  key: HomeModuleKey
  name: string
  /** The position of cards that a stored order doesn't contain. */
  defaultOrder: number
  defaultVisible: boolean
  /** "first": moves to the front when the layout of a former version is converted. */
  insertPolicy?: 'first'
  /** Only listed in the settings if the user has data for it. */
  conditionalDisplay?: boolean
}

const key = homeModuleKeys

const homeModules: HomeModule[] = [
  { key: key.HOME_TOOLS, name: '功能中心', defaultOrder: -1, defaultVisible: true, insertPolicy: 'first' },
  {
    key: key.PRICE_ANCHOR,
    name: '价格锚点',
    defaultOrder: 0,
    defaultVisible: true,
    conditionalDisplay: true,
  },
  { key: key.TREND, name: '总资产趋势', defaultOrder: 2, defaultVisible: true },
  { key: key.DISTRIBUTION, name: '组合构成分布', defaultOrder: 3, defaultVisible: true },
  { key: key.TOP_ASSETS, name: '资产排行', defaultOrder: 4, defaultVisible: true },
  {
    key: key.CONFIGURATION,
    name: '分析-配置分析',
    defaultOrder: 5,
    defaultVisible: true,
    conditionalDisplay: true,
  },
  { key: key.PROFIT, name: '分析-收益分析', defaultOrder: 6, defaultVisible: false },
  {
    key: key.DIVIDEND_BRIEF,
    name: '分析-分红动态',
    defaultOrder: 7,
    defaultVisible: true,
    conditionalDisplay: true,
  },
  { key: key.PINNED_CHARTS, name: '置顶图表', defaultOrder: 8, defaultVisible: false },
  { key: key.LIABILITY, name: '负债分析', defaultOrder: 9, defaultVisible: true, conditionalDisplay: true },
]

export const defaultHomeModuleOrder: string[] = homeModules.map((module) => module.key)

export const defaultHomeModuleVisibility: Record<string, boolean> = Object.fromEntries(
  homeModules.map((module) => [module.key, module.defaultVisible]),
)

/** The cards for signed-out users. */
export const recommendedHomeModuleOrder: string[] = [
  key.HOME_TOOLS,
  key.TREND,
  key.DISTRIBUTION,
  key.CONFIGURATION,
  key.PROFIT,
  key.DIVIDEND_BRIEF,
  key.LIABILITY,
  key.PINNED_CHARTS,
  key.PRICE_ANCHOR,
  key.TOP_ASSETS,
]

export const currentHomeLayoutVersion = 3

/** Sorts the cards by a stored order. Missing ones are inserted at their default position. */
export function sortHomeModules(order: string[]): HomeModule[] {
  const rank = (module: HomeModule) => {
    const index = order.indexOf(module.key)
    return index < 0 ? module.defaultOrder + 0.5 : index
  }
  return [...homeModules].sort((a, b) => rank(a) - rank(b))
}

export function isHomeModuleVisible(module: HomeModule, visibility: Record<string, unknown>): boolean {
  const chosen = visibility[module.key]
  return typeof chosen === 'boolean' ? chosen : module.defaultVisible
}

/** Adds cards that are missing in an order stored by a former version. */
export function insertMissingHomeModules(order: string[]): string[] {
  if (order.length === 0) return [...defaultHomeModuleOrder]
  const complete = [...order]
  defaultHomeModuleOrder.forEach((module, index) => {
    if (!complete.includes(module)) complete.splice(Math.min(index, complete.length), 0, module)
  })
  return complete.filter((module) => defaultHomeModuleOrder.includes(module))
}

/** Changes the order of some cards. All others keep their positions. */
export function rearrangeModules(order: string[], rearranged: string[]): string[] {
  const next = [...rearranged]
  return insertMissingHomeModules(order).map((module) =>
    rearranged.includes(module) ? (next.shift() ?? module) : module,
  )
}

/** Whether the layout needs no conversion. Another device may have stored an even newer version. */
export const isHomeLayoutCurrent = (storedVersion: unknown) =>
  Number(storedVersion) >= currentHomeLayoutVersion

/** Converts the layout of a former version once: moves important new cards to the front. */
export function migrateHomeLayoutVersion(order: string[], storedVersion: unknown): string[] {
  if (isHomeLayoutCurrent(storedVersion)) return order
  const first = homeModules.filter((module) => module.insertPolicy === 'first').map((module) => module.key)
  const leadingModules = order.filter((module) => first.some((leading) => leading === module))
  return [...leadingModules, ...order.filter((module) => !leadingModules.includes(module))]
}

/** The keys of home's settings in the backend, by their field in `pickHomeSettings`. */
export const homeSettingKeys = {
  moduleOrder: 'home_module_order',
  moduleVisibility: 'home_module_visibility',
  pinnedCharts: 'home_pinned_charts',
  homeTools: 'home_tools_config',
  layoutVersion: 'home_module_layout_version',
  legacySubOrder: 'home_analysis_sub_order',
  legacySubVisibility: 'home_analysis_sub_visibility',
  currencySummary: 'home_show_currency_summary',
  netWorth: 'home_show_net_worth',
  cardSettingsBtn: 'home_show_card_settings',
  depositInterest: 'home_show_deposit_interest',
  cashAccount: 'home_show_cash_account',
  assetDisplayMode: 'home_asset_display_mode',
  assetCardSkin: 'home_asset_card_skin',
} as const

export type HomeSettings = Record<keyof typeof homeSettingKeys, unknown>

/** Picks home's settings from all settings of the user. Those that were never set are null. */
export function pickHomeSettings(settings: Record<string, unknown> | null | undefined): HomeSettings {
  return Object.fromEntries(
    Object.entries(homeSettingKeys).map(([field, settingKey]) => [field, settings?.[settingKey] ?? null]),
  ) as HomeSettings
}

/** A card of former versions, which was replaced by three. */
const legacyAnalysis = 'analysis_overview'
const analysisModules: string[] = [key.CONFIGURATION, key.PROFIT, key.DIVIDEND_BRIEF]

export function migrateLegacyAnalysisModule(
  order: unknown,
  visibility: unknown,
  legacySubOrder: unknown,
  legacySubVisibility: unknown,
): { order: string[]; visibility: Record<string, boolean>; migrated: boolean } {
  const newOrder: string[] = Array.isArray(order) ? [...order] : [...defaultHomeModuleOrder]
  const newVisibility = { ...defaultHomeModuleVisibility, ...asRecord(visibility) } as Record<string, boolean>
  const index = newOrder.indexOf(legacyAnalysis)
  if (index < 0) return { order: newOrder, visibility: newVisibility, migrated: false }

  const subVisibility = asRecord(legacySubVisibility)
  for (const module of analysisModules) {
    const visible = subVisibility[module]
    if (typeof visible === 'boolean') newVisibility[module] = visible
  }
  const hasSubOrder = Array.isArray(legacySubOrder) && legacySubOrder.length > 0
  const replacement = hasSubOrder
    ? legacySubOrder.filter((module: string) => analysisModules.includes(module))
    : analysisModules
  newOrder.splice(index, 1, ...replacement)
  return { order: newOrder, visibility: newVisibility, migrated: true }
}

function asRecord(value: unknown): Record<string, unknown> {
  return value !== null && typeof value === 'object' && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {}
}

/** The backgrounds of the total-assets card, from light to dark. */
export const assetCardSkins = [
  { value: 'brand', name: '品牌蓝' },
  { value: 'mist', name: '雾蓝' },
  { value: 'dawn', name: '晨蓝' },
  { value: 'lake', name: '湖蓝' },
  { value: 'tint', name: '浓蓝' },
] as const

export type AssetCardSkin = (typeof assetCardSkins)[number]['value']

export function normalizeAssetCardSkin(value: unknown): AssetCardSkin {
  // "frost" is the former name of "lake".
  if (value === 'frost') return 'lake'
  return assetCardSkins.find((skin) => skin.value === value)?.value ?? 'brand'
}

export const featureCenterViewModes = ['list', 'grid'] as const
export type FeatureCenterViewMode = (typeof featureCenterViewModes)[number]
