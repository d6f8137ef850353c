import type { HomeStats, RankedAsset } from '@/records/home'

/** What people see who look around before they record anything: made up, and marked as a demo. */

const ranked: [name: string, code: string, market: string, amount: number, portfolio: string][] = [
  ['澜石大盘300指数联接A', '980101', 'a', 98_400, '养老定投'],
  ['潮声互联', '09801', 'hk', 87_900, '股票账户'],
  ['一年期定期存款', '', '', 80_000, '家庭备用金'],
  ['Fernvale 500 Index Fund', 'FVHD', 'us', 72_300, '养老定投'],
  ['零钱罐货币A', '980501', 'a', 65_575, '家庭备用金'],
  ['Larkspur Robotics', 'LKSP', 'us', 54_200, '股票账户'],
  ['知微稳健回报灵活配置混合', '980214', 'a', 41_600, '养老定投'],
  ['青石水泥', '609801', 'a', 34_825, '股票账户'],
  ['海岬地产信托', '09823', 'hk', 26_700, '股票账户'],
  ['晨光短债A', '980402', 'a', 20_800, '养老定投'],
]

const totalAssets = 582_300

const topAssets = ranked.map(
  ([name, code, market, amount, portfolioNames], index): RankedAsset => ({
    id: `demo${index + 1}`,
    uniqueKey: `demo${index + 1}`,
    name,
    code,
    market,
    amount,
    percentage: (amount / totalAssets) * 100,
    portfolioNames,
    is_custom: !code,
  }),
)

const homeStats: HomeStats = {
  totalAssets,
  displayCurrency: 'CNY',
  net_worth: 432_300,
  debt_ratio: 25.7,
  holdingPnl: 1280.5,
  holdingPnlOriginal: 1280.5,
  originalCurrency: 'CNY',
  dailyPnlRate: 0.22,
  pnlMode: 'settled',
  effectiveDate: '2026-08-28',
  updatedCount: 8,
  totalCount: 8,
  positionPnl: 23_500,
  positionPnlRate: 4.2,
  cumulativePnl: 45_200,
  cumulativeCoverage: 8,
  distribution: [
    { name: '股票', value: 262_035, percent: 0.45 },
    { name: '基金', value: 174_690, percent: 0.3 },
    { name: '存款', value: 145_575, percent: 0.25 },
  ],
  topAssets,
}

export const demoData = { homeStats }
