import type { HomeStats, RankedAsset } from '@/api/home'
import { chartPalette } from '@/services/charts/chartColors'

/** Sample figures for users who haven't recorded anything, marked as a demo. */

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

const topAssets = ranked.map(([name, code, market, amount, portfolioNames], index): RankedAsset => ({
  id: `demo${index + 1}`,
  uniqueKey: `demo${index + 1}`,
  name,
  code,
  market,
  amount,
  percentage: (amount / totalAssets) * 100,
  portfolioNames,
  is_custom: !code,
}))

/** The sample data for the cards with dividends, debts and target prices. */
interface DemoCards {
  dividend_events: {
    asset_name: string
    asset_code: string
    ex_date: string
    amount: number
    status: 'upcoming' | 'unrecorded' | 'recent'
    portfolio_names: string[]
  }[]
  liability_summary: {
    used: boolean
    total_outstanding: number
    total_limit: number
    categories: { name: string; amount: number; color: string }[]
  }
  price_anchors: {
    name: string
    code: string
    type_label: '跌破提醒' | '涨破提醒'
    anchor_value: number
    current_price: number
  }[]
}

const [blue = '', , yellow = ''] = chartPalette

const cards: DemoCards = {
  dividend_events: [
    {
      asset_name: '海岬地产信托',
      asset_code: '09823',
      ex_date: '2026-09-10',
      amount: 534,
      status: 'upcoming',
      portfolio_names: ['股票账户'],
    },
    {
      asset_name: '青石水泥',
      asset_code: '609801',
      ex_date: '2026-08-20',
      amount: 696.5,
      status: 'unrecorded',
      portfolio_names: ['股票账户'],
    },
    {
      asset_name: '知微稳健回报灵活配置混合',
      asset_code: '980214',
      ex_date: '2026-08-12',
      amount: 416,
      status: 'recent',
      portfolio_names: ['养老定投'],
    },
    {
      asset_name: 'Fernvale 500 Index Fund',
      asset_code: 'FVHD',
      ex_date: '2026-07-30',
      amount: 271.1,
      status: 'recent',
      portfolio_names: ['养老定投'],
    },
  ],
  liability_summary: {
    used: true,
    total_outstanding: 150_000,
    total_limit: 240_000,
    categories: [
      { name: '房贷', amount: 118_000, color: blue },
      { name: '车贷', amount: 32_000, color: yellow },
    ],
  },
  price_anchors: [
    { name: '潮声互联', code: '09801', type_label: '跌破提醒', anchor_value: 360, current_price: 378.4 },
    { name: '青石水泥', code: '609801', type_label: '涨破提醒', anchor_value: 15, current_price: 13.93 },
    {
      name: 'Larkspur Robotics',
      code: 'LKSP',
      type_label: '跌破提醒',
      anchor_value: 88,
      current_price: 94.2,
    },
  ],
}

const homeStats: HomeStats & DemoCards = {
  ...cards,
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
