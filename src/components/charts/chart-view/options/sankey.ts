import { shortName, type SankeyChartData } from '@/services/charts/charts'
import { percentOf, shortAmount, shownAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { textWidth } from './labelText'
import { traceSankeyFlow } from './sankeyFlow'
import { nameHtml } from './tooltip'

const fontSize = 10
/** The total height of the gaps between the nodes on the right, in pixels: half of a chart in a card. */
const maxGaps = 80

interface FlowEntry {
  dataType?: 'node' | 'edge'
  name: string
  data?: { name?: string; source?: string; target?: string; value?: number }
}

export function buildSankey(
  { nodes = [], links = [] }: SankeyChartData,
  settings: DrawnOption,
  context: ChartContext,
): DrawnOption {
  if (!nodes.length || !links.length) return settings
  const flow = traceSankeyFlow(links)
  const shownNames = new Map(nodes.map((node) => [node.name, node.original_name || node.name]))
  const shownName = (name = '') => shownNames.get(name) ?? name
  const amount = (value: number) => shownAmount(shortAmount(value, 1), context)
  const figures = (value: number) => `<br/>金额: ${amount(value)}<br/>占比: ${percentOf(value, flow.total)}%`

  const tooltipText = ({ dataType, name, data }: FlowEntry) => {
    if (dataType === 'edge' && data) {
      const ends = [data.source, data.target].map((end) => nameHtml(shownName(end), context))
      return ends.join(' -&gt; ') + figures(data.value ?? 0)
    }
    if (dataType === 'node') return nameHtml(shownName(name), context) + figures(flow.value(name))
    return nameHtml(name, context)
  }

  const { showValue, showPercent } = context.sankeyLabelConfig
  const maxNameLength = showValue || showPercent ? 6 : 9
  const nodeLabel = ({ name }: { name: string }) => {
    const parts = [shortName(context.maskName(shownName(name)), maxNameLength)]
    if (showValue) parts.push(amount(flow.value(name)))
    if (showPercent) parts.push(`${percentOf(flow.value(name), flow.total)}%`)
    return parts.join(' ')
  }

  // The labels of the last nodes are to the right of them: reserve the width that the longest needs.
  const ends = nodes
    .filter(({ name }) => !flow.targets(name).length)
    .map((node) => textWidth(nodeLabel(node)))

  return {
    ...settings,
    tooltip: {
      ...(settings.tooltip as object),
      trigger: 'item',
      triggerOn: 'mousemove',
      formatter: tooltipText,
    },
    series: [
      {
        type: 'sankey',
        left: '2%',
        right: Math.ceil(Math.max(0, ...ends) * fontSize) + 12,
        top: '6%',
        bottom: '6%',
        nodeWidth: 18,
        // With many nodes, wider gaps would leave no height for the nodes.
        nodeGap: Math.min(3, maxGaps / ends.length),
        layoutIterations: 128,
        orient: 'horizontal',
        draggable: true,
        labelLayout: { hideOverlap: true },
        emphasis: { focus: 'adjacency' },
        lineStyle: { color: 'source', curveness: 0.5, opacity: 0.3 },
        label: { fontSize, color: context.colors.labelText, formatter: nodeLabel },
        data: nodes.map(({ name }) => ({ name, itemStyle: { color: flow.color(name) } })),
        links,
      },
    ],
  }
}
