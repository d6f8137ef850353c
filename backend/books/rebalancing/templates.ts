import type { PlanLevel, PlanTemplate } from '../../../src/api/rebalancing'

const byClass: PlanLevel[] = [
  { source: 'system', field: 'asset_category', tag_type_id: null, name: '资产大类' },
]

/** Well-known asset allocations, as starting points. */
export const planTemplates: PlanTemplate[] = [
  {
    id: 'stocks_and_bonds',
    name: '股债六四',
    description: '六成股票、四成债券，简单好执行的经典搭配',
    hierarchy: byClass,
    targets: { 股票类: 60, 债券类: 40 },
    content: {
      tagline: '用股票争取增长，用债券减少颠簸',
      background:
        '股票和债券的涨跌常常不同步。固定两者的比例，涨多了卖一点，跌多了买一点，长期下来既参与增长，也控制波动。',
      suitable_for: '有稳定收入、投资期限在五年以上、能接受账面短期下跌两成左右的人。',
      review_hint: '每年看一次；任何一类偏离目标超过 5 个百分点时再调整。',
      risk_note: '股债也可能同时下跌。债券比例越低，短期亏损的可能越大。',
    },
  },
  {
    id: 'four_quarters',
    name: '四等分',
    description: '股票、债券、黄金、现金各占四分之一',
    hierarchy: byClass,
    targets: { 股票类: 25, 债券类: 25, 黄金类: 25, 现金类: 25 },
    content: {
      tagline: '不预测明天，为每一种天气都留一份',
      background:
        '繁荣时股票表现好，衰退时债券表现好，通胀时黄金表现好，收紧时现金最稳。四类各占一份，任何时候都有一部分在起作用。',
      suitable_for: '更看重少亏、不想花时间判断行情的人。',
      review_hint: '每年看一次；任何一类低于 15% 或高于 35% 时恢复到四等分。',
      risk_note: '股票比例低，牛市里的收益会明显落后于股票市场。',
    },
  },
  {
    id: 'steady',
    name: '稳健打底',
    description: '债券为主，少量股票和黄金增加弹性',
    hierarchy: byClass,
    targets: { 债券类: 55, 股票类: 25, 现金类: 10, 黄金类: 10 },
    content: {
      tagline: '先求稳，再求快',
      background: '以债券的利息打底，留出一成现金应付开支，再用股票和黄金提高长期收益、抵御通胀。',
      suitable_for: '三到五年内可能用到这笔钱，或第一次做资产配置的人。',
      review_hint: '每半年看一次；偏离目标超过 5 个百分点时再调整。',
      risk_note: '利率快速上升时，债券也会下跌。',
    },
  },
  {
    id: 'growth',
    name: '进取成长',
    description: '八成股票，留一点债券和现金随时加仓',
    hierarchy: byClass,
    targets: { 股票类: 80, 债券类: 10, 现金类: 10 },
    content: {
      tagline: '用时间换空间',
      background: '把大部分资金放在长期回报更高的股票上，一成债券和一成现金用来在大跌时买入。',
      suitable_for: '投资期限在十年以上、能承受账面下跌四成仍不卖出的人。',
      review_hint: '每年看一次；股票低于 70% 时用现金和债券补足。',
      risk_note: '短期可能出现很大亏损，不适合近期要用的钱。',
    },
  },
]
