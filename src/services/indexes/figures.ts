import type { IndexPerformance, IndexWindow } from '@/api/indexes'
import { readFigure, round } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, isGiven } from '@/utils/figures'
import { formatAmount, formatSignedMoney } from '@/utils/format'

/** Formats index levels, changes and amounts. */

type Figure = number | string | null | undefined

const performanceWindows: { key: IndexWindow; label: string }[] = [
  { key: 'week_1', label: '近1周' },
  { key: 'month_1', label: '近1月' },
  { key: 'month_6', label: '近半年' },
  { key: 'year_1', label: '近1年' },
]

/** E.g. "3,919.89"; a long dash if unknown. */
export function formatIndexNumber(value: Figure): string {
  const number = readFigure(value)
  return number === undefined ? '—' : formatAmount(number)
}

/** E.g. "3,920", without decimals, for charts and trades. */
export function levelText(value: Figure): string {
  const number = readFigure(value)
  return number === undefined ? '--' : formatAmount(round(number, 0), 0)
}

/** The change of the index in each period, with its CSS class. */
export const performanceOf = (performance: IndexPerformance | null | undefined) =>
  performanceWindows.map(({ key, label }) => {
    const change = readFigure(performance?.[key])
    const tone = change === undefined ? 'none' : change > 0 ? 'up' : change < 0 ? 'down' : 'neutral'
    return { label, text: change === undefined ? '—' : formatSignedPercent(change), tone }
  })

export const percentText = (change: Figure) => formatSignedPercent(change) || '--'

type WithAmount<Name extends string> = { [Key in Name | `display_${Name}`]?: Figure }

/** E.g. "-¥1,200.00", in the user's currency, or in CNY if it couldn't be converted. */
export function moneyText<Name extends string>(
  record: WithAmount<Name>,
  name: Name,
  currency: string | undefined,
  { signed = false } = {},
): string {
  const converted: Figure = record[`display_${name}`]
  const isConverted = currency !== 'CNY' && isGiven(converted)
  const text = formatSignedMoney(
    readFigure(isConverted ? converted : record[name]),
    getCurrencySymbol(isConverted ? currency : 'CNY'),
  )
  return signed ? text : text.replace('+', '')
}

/** Whether the code fits beside the name. A Chinese character is as wide as two letters. */
export function isIndexNameShort(name: string | null | undefined): boolean {
  const isWide = (character: string) => /[\u3000-\u303F\u4E00-\u9FFF\uFF00-\uFFEF]/.test(character)
  return [...(name ?? '')].reduce((width, character) => width + (isWide(character) ? 2 : 1), 0) <= 20
}
