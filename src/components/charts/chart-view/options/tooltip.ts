import type { TooltipEntry } from '@/services/charts/charts'
import { escapeHtml } from '@/utils/escapeHtml'
import { formatShare } from '@/utils/format'
import { shownAmount, wholeAmount } from './amounts'
import type { ChartContext } from './context'

export function nameHtml(name: unknown, context: ChartContext): string {
  return escapeHtml(context.maskName(name == null ? '' : String(name)))
}

/** Masks a category if it is a name, not a date or time. */
export function maskCategory(category: unknown, context: ChartContext): string {
  const text = category == null ? '' : String(category)
  return /^\d+([-/.:年月日]|$)/.test(text) ? text : context.maskName(text)
}

/** The item's own share if it has one, else its share of the chart's total. */
export const shownPercent = ({ percent = 0, data }: Pick<TooltipEntry, 'percent' | 'data'>) =>
  data?.share === undefined ? percent : formatShare(data.share)

/** The tooltip for charts whose page doesn't define one. */
export function defaultTooltipText(isSlices: boolean, context: ChartContext) {
  const amount = (entry: TooltipEntry) => shownAmount(wholeAmount(entry.value), context)
  return (shown: TooltipEntry | TooltipEntry[]): string => {
    const entries = Array.isArray(shown) ? shown : [shown]
    const first = entries[0]
    if (!first) return ''
    if (isSlices) {
      return `${first.marker}${nameHtml(first.name, context)}: ${amount(first)}  ${shownPercent(first)}%`
    }
    const category = escapeHtml(maskCategory(first.name, context))
    if (entries.length === 1) return `${first.marker}${category}: ${amount(first)}`
    const lines = entries.map(
      (entry) => `${entry.marker}${nameHtml(entry.seriesName, context)}: ${amount(entry)}`,
    )
    return `${category}<br/>${lines.join('<br/>')}`
  }
}
