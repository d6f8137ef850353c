import type { CustomAssetPayload } from '../../src/api/catalogue'
import { shiftMonths } from '../../src/api/days'
import type { Body } from '../input/body'

/** How the sample user buys one asset. */
export interface RegularPurchase {
  id: string
  /** The amount per purchase in the asset's currency, and the months between two purchases. */
  amount: number
  every?: number
  /** How many months ago the first and the last purchase were. */
  from: number
  to?: number
  alias?: string
  connect?: boolean
  reinvest?: boolean
  /** The asset's latest dividend isn't recorded yet. */
  missed?: boolean
  /** How many months ago units were sold, and which part of the holding. */
  sales?: [monthsAgo: number, part: number][]
  /** Units added by a correction without a trade. */
  corrected?: number
}

export interface SampleValuation extends Omit<
  CustomAssetPayload,
  'portfolio_id' | 'is_custom' | 'custom_start_date'
> {
  monthsAgo: number
  /** The amount added each month. */
  monthly?: number
}

export interface PortfolioPlan {
  name: string
  description: string
  color: string
  avatar_icon?: string
  avatar_text?: string
  goal?: [amount: number, currency: string]
  tag: string
  listed: RegularPurchase[]
  /** Holdings that start with their current state, not with purchases. */
  standing?: Body[]
  custom?: SampleValuation[]
}

export const portfolios: PortfolioPlan[] = [
  {
    name: '养老定投',
    description: '每月发薪后买入，十年内不动',
    color: '#1A6DFF',
    avatar_text: '养老',
    goal: [1500000, 'CNY'],
    tag: '核心',
    listed: [
      { id: 'a-980501-otc', amount: 3000, from: 59, alias: '活期备用' },
      { id: 'a-980101-otc', amount: 1500, from: 59 },
      { id: 'a-980112-otc', amount: 800, from: 47 },
      { id: 'a-980125-otc', amount: 1000, from: 59, reinvest: true },
      { id: 'a-980201-otc', amount: 1200, from: 53, sales: [[14, 0.3]] },
      { id: 'a-980226-otc', amount: 600, from: 40 },
      { id: 'a-980301-otc', amount: 1500, from: 59, reinvest: true, missed: true },
      { id: 'a-980325-otc', amount: 500, from: 35 },
      { id: 'a-980401-otc', amount: 1000, from: 50 },
      { id: 'a-980413-otc', amount: 800, from: 38 },
      { id: 'a-au9999', amount: 1500, every: 3, from: 48, alias: '积存金' },
    ],
  },
  {
    name: '港股美股与海外指数长期持有（夫妻共同账户）',
    description: '分散到不同市场和币种，少动',
    color: '#7C5CFC',
    avatar_icon: 'compass',
    goal: [120000, 'USD'],
    tag: '核心',
    listed: [
      { id: 'hk-09801', amount: 16000, every: 12, from: 49 },
      { id: 'hk-09812', amount: 9000, every: 9, from: 50, connect: true },
      { id: 'hk-09826', amount: 8000, every: 12, from: 38, connect: true },
      { id: 'hk-09847', amount: 6000, every: 12, from: 30 },
      { id: 'hk-09861', amount: 4000, every: 6, from: 42 },
      { id: 'us-lksp', amount: 2400, every: 8, from: 45 },
      { id: 'us-hlwt', amount: 2600, every: 10, from: 51 },
      { id: 'us-mrdn', amount: 1500, every: 12, from: 33 },
      { id: 'us-fvhd', amount: 1900, every: 4, from: 56 },
      { id: 'us-fvbd', amount: 1200, every: 6, from: 26 },
    ],
  },
  {
    name: '股票账户',
    description: '',
    color: '#E8590C',
    avatar_icon: 'chart-line',
    tag: '卫星',
    listed: [
      { id: 'a-609101', amount: 9000, every: 6, from: 52 },
      { id: 'a-609118', amount: 32000, every: 18, from: 41 },
      { id: 'a-609126', amount: 7000, every: 9, from: 37, sales: [[9, 0.5]] },
      { id: 'a-309011', amount: 15000, every: 14, from: 29 },
      { id: 'a-309036', amount: 8000, every: 12, from: 25, corrected: 100 },
      { id: 'a-009052', amount: 12000, every: 12, from: 44 },
      { id: 'a-009077', amount: 6000, every: 6, from: 46, to: 34, sales: [[20, 1]] },
      { id: 'a-519801', amount: 5000, every: 3, from: 54 },
      { id: 'a-519835', amount: 4000, every: 4, from: 33, missed: true },
      { id: 'a-519853', amount: 3000, every: 5, from: 28, to: 18, sales: [[6, 1]] },
      { id: 'a-119801', amount: 2600, every: 8, from: 22 },
      { id: 'a-509812', amount: 6000, every: 12, from: 31 },
    ],
    standing: [
      {
        system_asset_id: 'a-009068',
        quantity: 800,
        original_cost_price: 29.85,
        cumulative_pnl_original: 1260.5,
      },
      { system_asset_id: 'hk-09858', quantity: 1000 },
    ],
  },
  {
    name: '存款与家庭备用金',
    description: '半年以上的生活费，随时能用',
    color: '#0CA678',
    avatar_icon: 'wallet',
    goal: [300000, 'CNY'],
    tag: '备用',
    listed: [{ id: 'a-980512-otc', amount: 2000, from: 30 }],
    custom: [
      {
        name: '三年定期存款',
        custom_asset_form: 'deposit',
        type: 'cash',
        monthsAgo: 20,
        original_amount: 120000,
        custom_asset_category: '现金类',
        custom_risk_level: '低风险',
        interest_enabled: true,
        annual_rate: 0.0245,
        interest_days_basis: 365,
      },
      {
        name: '美元一年期存款',
        custom_asset_form: 'deposit',
        type: 'cash',
        monthsAgo: 7,
        original_amount: 8000,
        original_currency: 'USD',
        custom_asset_category: '现金类',
        interest_enabled: true,
        annual_rate: 0.038,
        interest_days_basis: 360,
      },
      {
        name: '住房公积金',
        custom_asset_form: 'provident_fund',
        original_amount: 46000,
        monthly: 2400,
        monthsAgo: 36,
      },
      {
        name: '银行稳健理财180天',
        custom_asset_form: 'wealth',
        type: 'bond',
        monthsAgo: 4,
        original_amount: 50000,
        custom_asset_category: '债券类',
        manual_holding_pnl_original: 486.5,
        cumulative_pnl_original: 1320.8,
        custom_risk_level: '中低风险',
      },
      { name: '借给表哥的装修款', custom_asset_form: 'receivable', original_amount: 15000, monthsAgo: 11 },
    ],
  },
]

export const operatorPortfolio: PortfolioPlan = {
  name: '示例持仓',
  description: '',
  color: '#1A6DFF',
  avatar_icon: 'chart-line',
  tag: '核心',
  listed: [
    { id: 'a-980101-otc', amount: 6000, every: 6, from: 14 },
    { id: 'a-980112-otc', amount: 4000, every: 6, from: 13 },
    { id: 'a-980125-otc', amount: 5000, every: 6, from: 12 },
    { id: 'a-980201-otc', amount: 8000, every: 6, from: 11 },
    { id: 'a-609101', amount: 9000, every: 6, from: 14 },
    { id: 'a-519835', amount: 5000, every: 6, from: 10 },
    { id: 'hk-09812', amount: 9000, every: 6, from: 12, connect: true },
    { id: 'us-hlwt', amount: 2600, every: 6, from: 12 },
    { id: 'a-au9999', amount: 3000, every: 6, from: 9 },
  ],
}

/** The given day of the month, some months before `date`. */
export const monthsBefore = (date: string, months: number, day = 10): string =>
  shiftMonths(date, -months, day)
