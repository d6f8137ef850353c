import type { AllocationSlice, IndustryExposure, SourceSplit } from '@/api/allocation'
import { readFigure, sum } from '@/api/numbers'
import type { Slice } from '@/services/charts/charts'
import { isGiven } from '@/utils/figures'
import { formatConverted, formatShare } from '@/utils/format'

type Figure = number | null | undefined

/** A record's amount in CNY with its twin in the user's currency. */
export type WithAmount<Name extends string> = { [Key in Name | `display_${Name}`]?: Figure }

/** "--" where nobody told the amount; one without a twin stands in CNY. */
export function amountText<Name extends string>(
  record: WithAmount<Name>,
  name: Name,
  currency: string | undefined,
): string {
  const cny: Figure = record[name]
  return isGiven(cny) ? formatConverted(currency, record[`display_${name}`], cny) : '--'
}

/** The amount as a number, in the same currency as its text. */
function amountIn<Name extends string>(
  record: WithAmount<Name>,
  name: Name,
  currency: string | undefined,
): number {
  const converted: Figure = record[`display_${name}`]
  const isForeign = currency && currency !== 'CNY' && isGiven(converted)
  return readFigure(isForeign ? converted : record[name]) ?? 0
}

/** "12.3%": a part of a whole. */
export const percentText = (ratio: unknown) => `${formatShare(readFigure(ratio))}%`

/** "12.5%": a weight with the decimals that it has. */
export function weightText(weight: unknown): string {
  const percent = readFigure(weight)
  return percent === undefined ? '--' : `${Number(percent.toFixed(2))}%`
}

/** Of what comes without a colour. */
export const usualColor = '#0052D9'

type Part = Pick<AllocationSlice, 'name' | 'value' | 'display_value' | 'color'> & { ratio?: Figure }

/** The slices of a ring in one currency: the user's, unless one of them couldn't be converted. */
export function ringOf(parts: Part[], currency: string | undefined) {
  const isConverted = parts.every(({ display_value }) => isGiven(display_value))
  const shown = (isConverted && currency) || 'CNY'
  const data = parts.map((part): Slice => {
    const { name, ratio, color = usualColor } = part
    return { name, color, value: amountIn(part, 'value', shown), share: readFigure(ratio) }
  })
  return { data, currency: shown }
}

/** What several parts come to; only in CNY where one of them couldn't be converted. */
export function sumOfParts(parts: Omit<Part, 'name'>[]) {
  const total = (amounts: Figure[]) => sum(amounts.map(readFigure))
  const isConverted = parts.every(({ display_value }) => isGiven(display_value))
  return {
    value: total(parts.map(({ value }) => value)),
    display_value: isConverted ? total(parts.map(({ display_value }) => display_value)) : null,
    ratio: total(parts.map(({ ratio }) => ratio)),
  }
}

/** How much of a distribution comes from the catalogue and how much from the user, each with its percentage. */
export function splitParts(split: SourceSplit | undefined, currency: string | undefined) {
  const total = split ? amountIn(split, 'total_amount', currency) : 0
  if (!split || total <= 0 || !split.total_amount) return []
  const part = (label: string, name: 'system_amount' | 'custom_amount') => ({
    label,
    amount: amountText(split, name, currency),
    percent: percentText((amountIn(split, name, currency) / total) * 100),
  })
  return [part('系统资产', 'system_amount'), part('自定义资产（已设该属性）', 'custom_amount')]
}

export const industryStandards = [
  { value: 'sw', label: '申万一级' },
  { value: 'gics', label: 'GICS一级' },
] as const

/** How much of an industry is held as shares and how much within funds, where that is told. */
export function exposureNotes(industry: AllocationSlice | IndustryExposure) {
  if (!('direct_exposure' in industry)) return []
  const parts = [
    ['股票', 'direct_exposure'],
    ['基金', 'fund_exposure'],
  ] as const
  return parts.filter(([, name]) => (industry[name] ?? 0) > 0)
}
