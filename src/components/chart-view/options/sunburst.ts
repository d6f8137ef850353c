import { familyColor } from '@/utils/chart-colors'
import type { ChartOptions, SunburstChartData, SunburstItem } from '@/utils/charts'
import { percentOf, shortAmount, shownAmount, tenThousandAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { nameHtml } from './tooltip'

interface Sector {
  name: string
  value?: number
  itemStyle: { color: string }
  /** Share of the whole, with one decimal. */
  percentage: string
  children?: Sector[]
}

interface SectorEntry {
  name: string
  value: number
  data?: Partial<Sector>
}

export function buildSunburst(
  data: SunburstChartData,
  options: ChartOptions,
  settings: DrawnOption,
  context: ChartContext,
): DrawnOption {
  const items = data.data ?? []
  if (!items.length) return { ...settings, series: [] }
  const total = items.reduce((sum, { value }) => sum + (Number(value) || 0), 0)
  const inner = data.style === 'solid' ? '0%' : '15%'
  return {
    ...settings,
    tooltip: {
      trigger: 'item',
      confine: true,
      ...(options.tooltip?.show === undefined ? {} : { show: options.tooltip.show }),
      formatter: (entry: SectorEntry) =>
        [
          nameHtml(entry.name, context),
          `金额: ${shownAmount(tenThousandAmount(entry.value), context)}`,
          `占比: ${entry.data?.percentage ?? 0}%`,
        ].join('<br/>'),
    },
    series: [
      {
        type: 'sunburst',
        radius: [inner, '90%'],
        center: ['50%', '50%'],
        sort: null,
        labelLayout: { hideOverlap: true },
        emphasis: { focus: 'ancestor', itemStyle: { shadowBlur: 10, shadowColor: 'rgba(0,0,0,0.3)' } },
        levels: ringLevels(depthOf(items), inner, context),
        data: toSectors(items, total),
      },
    ],
  }
}

/** Number of levels of the deepest branch. */
function depthOf(items: SunburstItem[]): number {
  return items.reduce(
    (depth, { children }) => Math.max(depth, children?.length ? 1 + depthOf(children) : 1),
    0,
  )
}

function toSectors(items: SunburstItem[], total: number, parentFamily = 0, level = 0): Sector[] {
  return items.map(({ name, value, children }, index) => {
    const family = parentFamily + index
    return {
      name,
      value,
      itemStyle: { color: familyColor(family, level) },
      percentage: total > 0 ? percentOf(Number(value) || 0, total) : '0',
      ...(children?.length ? { children: toSectors(children, total, family, level + 1) } : {}),
    }
  })
}

/** The first entry stands for the centre. */
function ringLevels(depth: number, inner: string, context: ChartContext): DrawnOption[] {
  const { labelText, secondaryLabel } = context.colors
  const label = (color: string, minAngle: number, minPercentage: number, more?: object) => ({
    rotate: 'radial',
    fontSize: 10,
    color,
    minAngle,
    formatter: (entry: SectorEntry) => sectorLabel(entry, minPercentage, context),
    ...more,
  })
  const border = (borderWidth: number, borderRadius: number) => ({
    borderWidth,
    borderColor: '#fff',
    borderRadius,
  })
  const bounds = depth === 2 ? [inner, '48%', '95%'] : [inner, '42%', '68%']
  const levels: DrawnOption[] = [
    {},
    {
      r0: bounds[0],
      r: bounds[1],
      itemStyle: border(2, 4),
      label: label('#fff', 5, 8, { fontWeight: 'bold' }),
    },
    {
      r0: bounds[1],
      r: bounds[2],
      itemStyle: border(1, 3),
      label: label(labelText, 3, depth === 2 ? 2 : 3),
    },
  ]
  // Deeper rings share the room that is left.
  const outerRings = Math.max(0, depth - 2)
  for (let ring = 0; ring < outerRings; ring++) {
    const edge = (index: number) => `${68 + (27 * index) / outerRings}%`
    levels.push({
      r0: edge(ring),
      r: edge(ring + 1),
      itemStyle: border(1, 2),
      label: label(secondaryLabel, 2, 2),
    })
  }
  return levels
}

function sectorLabel(
  { name, value, data }: SectorEntry,
  minPercentage: number,
  context: ChartContext,
): string {
  const percentage = data?.percentage ?? 0
  if (Number(percentage) < minPercentage) return ''
  const { showValue, showPercent } = context.sunburstLabelConfig
  const lines = [context.maskName(name)]
  if (showValue) lines.push(shownAmount(shortAmount(value), context))
  if (showPercent) lines.push(`${percentage}%`)
  return lines.join('\n')
}
