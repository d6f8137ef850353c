import { readFigure } from '@/api/numbers'
import { chartThemeColors, familyColor } from '@/services/charts/chartColors'
import type { ChartOptions, SunburstChartData, SunburstItem } from '@/services/charts/charts'
import { percentOf, shortAmount, shownAmount, tenThousandAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { wrapName } from './labelText'
import { nameHtml } from './tooltip'

const fontSize = 10

interface Sector {
  name: string
  value?: number
  itemStyle: { color: string }
  /** Share of the total, with one decimal. */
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
  const total = items.reduce((sum, { value }) => sum + (readFigure(value) ?? 0), 0)
  const inner = data.style === 'solid' ? 0 : 15
  return {
    ...settings,
    tooltip: {
      trigger: 'item',
      confine: true,
      ...(options.tooltip?.show === undefined ? {} : { show: options.tooltip.show }),
      formatter: (entry: SectorEntry) =>
        entry.name &&
        [
          nameHtml(entry.name, context),
          `金额: ${shownAmount(tenThousandAmount(entry.value), context)}`,
          `占比: ${entry.data?.percentage ?? 0}%`,
        ].join('<br/>'),
    },
    series: [
      {
        type: 'sunburst',
        radius: ['0%', '90%'],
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
      percentage: total > 0 ? percentOf(readFigure(value) ?? 0, total) : '0',
      ...(children?.length ? { children: toSectors(children, total, family, level + 1) } : {}),
    }
  })
}

/** The invisible centre: after a tap has zoomed into a sector, a tap on the centre zooms out again. */
const wayBack = {
  itemStyle: { color: 'transparent', borderWidth: 0 },
  emphasis: { disabled: true },
  label: { show: false },
}

/** Returns the settings of the centre, then those of each ring from the inside out. */
function ringLevels(depth: number, inner: number, context: ChartContext): DrawnOption[] {
  // The sectors are pale in dark mode, too, so their labels use the light theme's dark text.
  const { labelText, secondaryLabel } = chartThemeColors.light
  const rings = [
    { border: 2, corner: 4, color: '#fff', minAngle: 5, minShare: 8, fontWeight: 'bold' },
    { border: 1, corner: 3, color: labelText, minAngle: 3, minShare: depth === 2 ? 2 : 3 },
    ...Array(Math.max(0, depth - 2)).fill({
      border: 1,
      corner: 2,
      color: secondaryLabel,
      minAngle: 2,
      minShare: 2,
    }),
  ]
  const edges = ringEdges(depth, inner)
  return rings.reduce<DrawnOption[]>(
    (levels, { border, corner, color, minAngle, minShare, fontWeight }, index) => {
      const [from = 0, to = 0] = edges.slice(index)
      // The width of the ring, in characters of its label.
      const room = (((to - from) / 100) * context.size) / 2 / fontSize
      levels.push({
        r0: `${from}%`,
        r: `${to}%`,
        itemStyle: { borderWidth: border, borderColor: context.colors.ground, borderRadius: corner },
        label: {
          rotate: 'radial',
          fontSize,
          fontWeight,
          color,
          minAngle,
          lineHeight: 11,
          // A zero-width space, as the library shows the name instead of an empty text.
          formatter: (entry: SectorEntry) => sectorLabel(entry, minShare, room, context) || '\u200b',
        },
      })
      return levels
    },
    [wayBack],
  )
}

/** The radii at which the rings begin and end, in percent. The first two are fixed; the others share the rest. */
function ringEdges(depth: number, inner: number): number[] {
  if (depth === 2) return [inner, 48, 95]
  const outerRings = Math.max(1, depth - 2)
  return [inner, 42, ...Array.from({ length: outerRings + 1 }, (_, ring) => 68 + (27 * ring) / outerRings)]
}

function sectorLabel(
  { name, value, data }: SectorEntry,
  minPercentage: number,
  room: number,
  context: ChartContext,
): string {
  const percentage = data?.percentage ?? 0
  if (Number(percentage) < minPercentage) return ''
  const { showValue, showPercent } = context.sunburstLabelConfig
  const lines = [wrapName(context.maskName(name), room)]
  if (showValue) lines.push(shownAmount(shortAmount(value), context))
  if (showPercent) lines.push(`${percentage}%`)
  return lines.join('\n')
}
