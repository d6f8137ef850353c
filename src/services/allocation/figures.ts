import type { AllocationSlice, IndustryExposure, SourceSplit } from '@/api/allocation'
import { readFigure, sum } from '@/api/numbers'
import type { Slice } from '@/services/charts/charts'
import { isGiven } from '@/utils/figures'
import { formatConverted, formatShare } from '@/utils/format'

type Figure = number | null | undefined

/** An amount in CNY, and the same amount in the user's currency. */
export type WithAmount<Name extends string> = { [Key in Name | `display_${Name}`]?: Figure }

/** An amount in the user's currency, or in CNY if it couldn't be converted; "--" if unknown. */
export function amountText<Name extends string>(
  record: WithAmount<Name>,
  name: Name,
  currency: string | undefined,
): string {
  const cny: Figure = record[name]
  return isGiven(cny) ? formatConverted(currency, record[`display_${name}`], cny) : '--'
}

/** The amount as a number, in the same currency as `amountText`. */
function amountIn<Name extends string>(
  record: WithAmount<Name>,
  name: Name,
  currency: string | undefined,
): number {
  const converted: Figure = record[`display_${name}`]
  const isForeign = currency && currency !== 'CNY' && isGiven(converted)
  return readFigure(isForeign ? converted : record[name]) ?? 0
}

/** E.g. "12.3%". */
export const percentText = (ratio: unknown) => `${formatShare(readFigure(ratio))}%`

/** A weight with up to two decimals, e.g. "12.5%". */
export function weightText(weight: unknown): string {
  const percent = readFigure(weight)
  return percent === undefined ? '--' : `${Number(percent.toFixed(2))}%`
}

export const defaultSliceColor = '#0052D9'

type Part = Pick<AllocationSlice, 'name' | 'value' | 'display_value' | 'color'> & { ratio?: Figure }

/** The slices of a ring chart in one currency: the user's, or CNY if one amount couldn't be converted. */
export function ringOf(parts: Part[], currency: string | undefined) {
  const isConverted = parts.every(({ display_value }) => isGiven(display_value))
  const shown = (isConverted && currency) || 'CNY'
  const data = parts.map((part): Slice => {
    const { name, ratio, color = defaultSliceColor } = part
    return { name, color, value: amountIn(part, 'value', shown), share: readFigure(ratio) }
  })
  return { data, currency: shown }
}

/** The total of several parts; only in CNY if one couldn't be converted. */
export function sumOfParts(parts: Omit<Part, 'name'>[]) {
  const total = (amounts: Figure[]) => sum(amounts.map(readFigure))
  const isConverted = parts.every(({ display_value }) => isGiven(display_value))
  return {
    value: total(parts.map(({ value }) => value)),
    display_value: isConverted ? total(parts.map(({ display_value }) => display_value)) : null,
    // Not rounded: `percentText` does that.
    ratio: parts.reduce((all, { ratio }) => all + (readFigure(ratio) ?? 0), 0),
  }
}

/** The parts of a distribution that come from assets with a market price and from custom assets. */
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

/** How much of an industry is held directly and within funds, if known. */
export function exposureNotes(industry: Partial<IndustryExposure>) {
  const parts = [
    ['股票', 'direct_exposure'],
    ['基金', 'fund_exposure'],
  ] as const
  return parts.filter(([, name]) => (industry[name] ?? 0) > 0)
}
