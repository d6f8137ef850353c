import { assetClassNames, investMarkets, riskLevels } from '@/api/assets'

/** The standard attributes by which the allocation pages group holdings. */

/** The asset classes, each with its stored type and default risk. */
export const assetClasses: Record<string, { type: string; risk: string }> = {
  股票类: { type: 'stock', risk: '中高风险' },
  债券类: { type: 'bond', risk: '中低风险' },
  现金类: { type: 'cash', risk: '低风险' },
  混合类: { type: 'fund', risk: '中风险' },
  黄金类: { type: 'precious_metal', risk: '中风险' },
  商品类: { type: 'commodity', risk: '中高风险' },
  房产类: { type: 'real_estate', risk: '中风险' },
  其他类: { type: 'other', risk: '中风险' },
} satisfies Record<(typeof assetClassNames)[number], object>

/** Older and imported holdings have other names for their class. */
const assetClassAliases: Record<string, string> = {
  贵金属: '黄金类',
  大宗类: '商品类',
  权益类: '股票类',
  固收类: '债券类',
  货币类: '现金类',
  外汇类: '其他类',
  房地产: '房产类',
  其他: '其他类',
  equity: '股票类',
  fixed_income: '债券类',
  cash: '现金类',
  mixed: '混合类',
  commodity: '商品类',
  real_estate: '房产类',
  other: '其他类',
}

const withUnset = (options: readonly string[]) => [
  { value: '', label: '未设置' },
  ...options.map((value) => ({ value, label: value })),
]

/** Adds the holding's value if it isn't among the options, e.g. if an older version of the app has stored it. */
export const withStored = (options: { value: string; label: string }[], stored: string) =>
  options.some(({ value }) => value === stored) ? options : [...options, { value: stored, label: stored }]

export const assetClassOptions = withUnset(assetClassNames)
export const investMarketOptions = withUnset(investMarkets)
export const riskLevelOptions = withUnset(riskLevels)

const marketNames: Record<string, string> = {
  a_share: 'A股',
  hk: '港股',
  us: '美股',
  europe: '欧洲',
  asia_pacific: '亚太',
  emerging: '新兴市场',
  global: '全球',
  other: '其他',
}

const riskNames: Record<string, string> = {
  R1: '低风险',
  R2: '中低风险',
  R3: '中风险',
  R4: '中高风险',
  R5: '高风险',
}

/** Unknown values are shown unchanged. */
const labelIn = (names: Record<string, string>) => (value: string | null | undefined) =>
  names[value ?? ''] ?? value ?? ''
export const assetClassLabel = labelIn(assetClassAliases)
export const investMarketLabel = labelIn(marketNames)
export const riskLevelLabel = labelIn(riskNames)

/** The market where a holding is listed, which can differ from where its money is invested. */
export const listingMarketLabel = labelIn({ a: 'A股', hk: '港股', us: '美股' })
