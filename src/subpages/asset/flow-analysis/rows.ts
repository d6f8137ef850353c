import type { SignClass } from '@/utils/figures'

export interface CalculationRow {
  label: string
  /** Of transactions that it sums up. */
  count?: string
  text: string
  tone?: SignClass
  /** What comes out. */
  sum?: boolean
  /** No amount of the user's: it stays in sight while amounts are hidden. */
  plain?: boolean
}
