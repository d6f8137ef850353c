import { readFigure } from '@/api/numbers'
import { chartPalette, paletteColor } from '@/services/charts/chartColors'
import { shortName, type Slice, type SliceChartData, type TooltipEntry } from '@/services/charts/charts'
import { shortAmount, shownAmount, tenThousandAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { shownPercent } from './tooltip'

interface LabelEntry extends Pick<TooltipEntry, 'percent' | 'data'> {
  name: string
  value: number
}

/**
 * Aligns the labels with the edges of the chart. Beside the ends of their lines, the labels of narrow slices next to a
 * wide one would lie on its sector. Amounts wrap instead of being cut off.
 */
const outsideLabel = { position: 'outer', alignTo: 'edge', edgeDistance: 0, overflow: 'break' }
/** Slices below this angle get no label. */
const minShowLabelAngle = 2
const labelLine = { show: true, length: 8, length2: 6, smooth: true }
const emphasisItem = { shadowBlur: 10, shadowOffsetX: 0, shadowColor: 'rgba(0, 0, 0, 0.2)' }

export function buildPie(
  data: SliceChartData,
  settings: DrawnOption,
  context: ChartContext,
  isRing: boolean,
): DrawnOption {
  const slices = data.series ?? data.data ?? []
  if (!slices.length) return { ...settings, series: [] }
  // If all values are 0, draw no sectors: the library would draw equal ones.
  const hasShares = slices.some(({ value }) => Number(value) > 0)
  // Negative values, e.g. an overdrawn account, reduce the total in the middle but get no sector.
  const drawn = slices
    .map(({ name, value, color, share }, index) => ({
      name,
      value,
      share,
      itemStyle: { color: color || paletteColor(index) },
    }))
    .filter(({ value }) => hasShares && !(Number(value) < 0))
  return {
    ...settings,
    ...(isRing ? ringCenter(slices, context) : {}),
    color: chartPalette,
    series: [
      {
        type: 'pie',
        animation: false,
        avoidLabelOverlap: true,
        // Without labels for narrow slices, which would overlap; the legend names them.
        minShowLabelAngle,
        labelLine,
        ...(isRing ? ringSeries(context) : pieSeries(context)),
        data: isRing ? withLabelMargins(drawn, context) : drawn,
      },
    ],
  }
}

/** The height of the lines with name and amount in the labels of a ring. */
const smallLine = 14

function ringSeries(context: ChartContext): DrawnOption {
  const { axisLabel, secondaryLabel } = context.colors
  const small = { fontSize: 10, color: axisLabel, lineHeight: smallLine }
  return {
    radius: ['50%', '75%'],
    center: ['50%', '50%'],
    label: {
      ...outsideLabel,
      fontSize: 12,
      color: secondaryLabel,
      lineHeight: 16,
      rich: { name: small, amount: small, main: { fontSize: 12, color: secondaryLabel, lineHeight: 16 } },
      formatter: (entry: LabelEntry) => ringLabel(entry, context),
    },
    emphasis: { label: { show: true, fontSize: 14, fontWeight: 'bold' }, itemStyle: emphasisItem },
    itemStyle: { borderRadius: 4, borderColor: context.colors.ground, borderWidth: 2 },
  }
}

/** Whether a slice of a ring shows only its percentage, without its name and amount. */
const isNarrow = (part: Pick<LabelEntry, 'percent' | 'data'>) => Number(shownPercent(part)) < 5

/**
 * The library orders the labels on each side by their upper edges, so the lines of a short and a tall label could cross.
 * Moves the space that a tall label needs above its centre to the label above it, so that all edges are equally high.
 */
function withLabelMargins<T extends Slice>(slices: T[], { ringLabelConfig, hideAssets }: ChartContext) {
  const { showName, showAmount } = ringLabelConfig
  const extraLines = [showName, showAmount && !hideAssets].filter(Boolean).length
  const extraHeight = (extraLines * smallLine) / 2
  const total = slices.reduce((sum, { value }) => sum + Number(value), 0)
  const right: { isTall: boolean; margin: [number, number, number, number] }[] = []
  const left: typeof right = []
  let start = 0
  const labelled = slices.map((slice) => {
    const part = Number(slice.value) / total
    const margin: [number, number, number, number] = [1, 0, 1, 0]
    const isTall = !isNarrow({ percent: part * 100, data: slice })
    if (part * 360 >= minShowLabelAngle) (start + part / 2 < 0.5 ? right : left).push({ isTall, margin })
    start += part
    return { ...slice, label: { textMargin: margin } }
  })
  for (const side of [right, left.reverse()]) {
    side.forEach(({ isTall, margin }, index) => {
      const above = side[index - 1]
      if (!above || !isTall) return
      margin[0] -= extraHeight
      above.margin[2] += extraHeight
    })
  }
  return labelled
}

function ringLabel({ name, value, ...part }: LabelEntry, context: ChartContext): string {
  const percent = shownPercent(part)
  const { showName, showAmount } = context.ringLabelConfig
  const withAmount = showAmount && !context.hideAssets
  if (isNarrow(part) || (!showName && !withAmount)) return `${percent}%`
  const lines = [`{main|${percent}%}`]
  if (withAmount) lines.unshift(`{amount|${context.currencyPrefix}${shortAmount(value)}}`)
  if (showName) lines.unshift(`{name|${cutName(context.maskName(name))}}`)
  return lines.join('\n')
}

function cutName(name: string): string {
  // Replaces "}", which ends the library's rich text.
  return shortName(name.replaceAll('}', '｝'), 6)
}

function pieSeries(context: ChartContext): DrawnOption {
  const { isFullscreen } = context
  return {
    // Smaller in fullscreen, so that the names and amounts fit beside the circle.
    radius: isFullscreen ? '60%' : '73%',
    center: ['50%', isFullscreen ? '50%' : '45%'],
    // Keeps the lowest labels clear of the legend.
    bottom: isFullscreen ? 32 : 24,
    label: {
      ...outsideLabel,
      fontSize: isFullscreen ? 13 : 11,
      color: context.colors.labelText,
      lineHeight: isFullscreen ? 18 : 14,
      formatter: (entry: LabelEntry) => pieLabel(entry, context),
    },
    emphasis: { label: { fontSize: 12, fontWeight: 'bold' }, itemStyle: emphasisItem },
    itemStyle: { borderRadius: 3, borderColor: context.colors.ground, borderWidth: 2 },
  }
}

function pieLabel({ name, value, percent = 0 }: LabelEntry, context: ChartContext): string {
  if (!context.isFullscreen) {
    const amount = shownAmount(tenThousandAmount(value), context)
    // About twelve characters fit beside the circle. Longer labels break between percentage and amount.
    return [`${percent}%,`, amount].join(percent.toString().length + amount.length > 9 ? '\n' : ' ')
  }
  const lines = [context.maskName(name), `${percent}%`]
  if (context.pieLabelConfig.showValue && !context.hideAssets) {
    lines.push(context.currencyPrefix + shortAmount(value))
  }
  return lines.join('\n')
}

function ringCenter(slices: Slice[], context: ChartContext): DrawnOption {
  const { colors, ringCenterConfig: center } = context
  if (!Object.keys(center).length) {
    return {
      title: {
        text: '组合构成',
        subtext: '资产分布',
        left: 'center',
        top: 'center',
        textStyle: { fontSize: 16, fontWeight: 'bold', color: colors.labelText },
        subtextStyle: { fontSize: 12, color: colors.axisLabel },
      },
    }
  }
  const text = (y: number, style: object) => ({
    type: 'text',
    silent: true,
    y,
    style: { textAlign: 'center', textVerticalAlign: 'top', ...style },
  })
  return {
    graphic: [
      {
        type: 'group',
        // Puts the group's origin at the centre: the offsets of the texts are relative to it.
        bounding: 'raw',
        left: '50%',
        top: '50%',
        z: 100,
        children: [
          text(-14, { text: center.text || '合计', font: 'bold 14px sans-serif', fill: colors.labelText }),
          text(8, {
            text: centerValue(slices, context),
            font: '500 13px sans-serif',
            fill: colors.secondaryLabel,
          }),
        ],
      },
    ],
  }
}

function centerValue(slices: Slice[], { ringCenterConfig: center, maskFormatted }: ChartContext): string {
  if (center.showTotal) {
    const total = slices.reduce((sum, { value }) => sum + (readFigure(value) ?? 0), 0)
    return maskFormatted((center.totalPrefix ?? '') + shortAmount(total))
  }
  return center.subtext ? maskFormatted(center.subtext) : ''
}
