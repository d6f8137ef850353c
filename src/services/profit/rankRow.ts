import type { SignClass } from '@/utils/figures'

/** The texts of a row in a ranking, formatted and masked. */
export interface RankLine {
  id: string
  name: string
  /** A short text beside the name. */
  tag?: string
  /** Lines below the name. */
  notes?: string[]
  /** The figure by which the ranking is sorted. */
  figure: string
  /** If undefined, the figure has the normal text colour. */
  tone?: SignClass
  rate?: string
  rateTone?: SignClass
  /** A problem with the figure. */
  warning?: string
}

export interface RankRow extends RankLine {
  /** The assets of a portfolio, shown when the row is expanded. */
  parts?: RankLine[]
}
