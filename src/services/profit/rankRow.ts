import type { SignClass } from '@/utils/figures'

/** What a ranking says of one place: texts that are masked and formatted already. */
export interface RankLine {
  id: string
  name: string
  /** A few words beside the name. */
  tag?: string
  /** Each has a line of its own below the name. */
  notes?: string[]
  /** The figure that the ranking is about. */
  figure: string
  /** Plain text without one. */
  tone?: SignClass
  rate?: string
  rateTone?: SignClass
  /** What is still amiss with the figure. */
  warning?: string
}

export interface RankRow extends RankLine {
  /** What the row is made of: a portfolio's assets. A row with parts unfolds. */
  parts?: RankLine[]
}
