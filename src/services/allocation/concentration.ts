import type { ConcentrationLevel, ConcentrationReport } from '@/api/allocation'
import { readFigure } from '@/api/numbers'
import type { Tone } from '@/utils/tone'

/** How strongly the user's investments are concentrated in few companies or industries. */

const levels: Record<ConcentrationLevel, { label: string; tone: Tone }> = {
  very_low: { label: '极度分散', tone: 'success' },
  low: { label: '较为分散', tone: 'success' },
  mid: { label: '适度集中', tone: 'warning' },
  high: { label: '较为集中', tone: 'danger' },
  very_high: { label: '高度集中', tone: 'danger' },
}

/** An unknown level is shown as "--", not as a good result. */
export const concentrationLevel = (level: string | null | undefined): { label: string; tone?: Tone } =>
  levels[level as ConcentrationLevel] ?? { label: '--' }

export const levelOf = ({ level, level_v2 }: ConcentrationReport) =>
  concentrationLevel(level_v2?.level || level)

export function hhiWording(value: unknown): string {
  const index = readFigure(value) ?? 0
  return index >= 2500 ? '高度集中' : index >= 1500 ? '中度集中' : '相对分散'
}

/** The colour of a coverage: the percentage of an amount that could be analysed. */
export function coverageTone(ratio: unknown): Tone {
  const percent = readFigure(ratio) ?? 0
  return percent >= 80 ? 'success' : percent >= 50 ? 'warning' : 'danger'
}
