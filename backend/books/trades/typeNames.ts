import type { Entry } from '../../schema/trades'

const names: Record<string, string> = {
  buy: '买入',
  sell: '卖出',
  adjustment: '调整',
  initial: '初始持仓',
  calibration: '基准点',
}

/** The name of an entry's type in exports and notifications. */
export const getTransactionTypeName = ({ type, sub_type }: Entry): string =>
  type === 'dividend' ? (sub_type === 'reinvest' ? '红利再投' : '现金分红') : (names[type] ?? type)
