import type { ChartNode } from '@/api/charts'
import { signClass } from '@/utils/figures'
import { formatShare } from '@/utils/format'
import { amountText, gapClass, gapText, signedAmountText, targetGap } from './rows'

interface CellContext {
  total: number
  currency: string
  /** Hides the digits of an amount if the user hides amounts. */
  mask(text: string): string
}

interface Cell {
  text: string
  look?: string
}

export interface Column {
  key: string
  title: string
  /** In rpx. */
  width: number
  cell(node: ChartNode, context: CellContext): Cell
}

const profitColumn = (key: 'position_pnl' | 'cumulative_pnl', title: string): Column => ({
  key,
  title,
  width: 140,
  cell: (node, { currency, mask }) => ({
    text: mask(signedAmountText(node[key], currency)),
    look: node[key] ? signClass(node[key]) : 'muted',
  }),
})

/** The columns after the name, in order. */
export const columns: Column[] = [
  {
    key: 'amount',
    title: '持仓',
    width: 120,
    cell: ({ value }, { currency, mask }) => ({ text: mask(amountText(value, currency)) }),
  },
  {
    key: 'ratio',
    title: '占比',
    width: 100,
    cell: ({ ratio }) => ({ text: `${formatShare(ratio)}%`, look: 'share' }),
  },
  {
    key: 'target',
    title: '目标',
    width: 100,
    cell: ({ target_ratio: target, target_derived: derived }) =>
      target == null ? { text: '-', look: 'muted' } : { text: `${target}%`, look: derived ? 'derived' : '' },
  },
  {
    key: 'gap',
    title: 'GAP',
    width: 100,
    cell(node) {
      const gap = targetGap(node)
      return { text: gap === undefined ? '-' : gapText(gap), look: gapClass(gap) }
    },
  },
  {
    key: 'gapAmount',
    title: 'GAP金额',
    width: 120,
    cell(node, { total, currency, mask }) {
      const gap = targetGap(node)
      if (gap === undefined) return { text: '-', look: 'muted' }
      const amount = total > 0 ? (gap * total) / 100 : null
      return { text: mask(signedAmountText(amount, currency)), look: gapClass(gap) }
    },
  },
  profitColumn('position_pnl', '持仓收益'),
  profitColumn('cumulative_pnl', '累计收益'),
]
