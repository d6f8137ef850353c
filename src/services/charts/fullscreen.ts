/** The layout of a full-screen chart. Sizes are in pixels. */

export type ChartLabel = 'value' | 'percent'

export const opensInLandscape = (type: string, scenario: string) => scenario === 'trend' || type === 'sankey'

/** The height of the switches below a landscape chart. */
const choicesHeight = 60

export function fullscreenSize(type: string, window: { width: number; height: number }, isWide: boolean) {
  const [short, long] = [window.width, window.height].sort((one, other) => one - other) as [number, number]
  if (isWide) {
    const room = labelChoices(type, true).length ? short - choicesHeight : short * 0.9
    return { width: Math.floor(long * 0.95), height: Math.floor(room) }
  }
  const { width: full, height } = window
  const maxWidth = full >= 1024 ? 1080 : full >= 600 ? 940 : Infinity
  const base = Math.min(full * (full >= 600 ? 0.92 : 0.98), maxWidth)
  const width = Math.floor(Math.min(base, height - 140))
  // A pie chart has its legend beside it, so it is wider than high.
  if (type === 'pie' || type === 'ring') return { width: Math.floor(base), height: width }
  return { width, height: type === 'sunburst' ? width : Math.floor(height * 0.8) }
}

export function labelChoices(type: string, isWide: boolean): { value: ChartLabel; label: string }[] {
  if (type === 'sankey') {
    return isWide
      ? [
          { value: 'value', label: '显示金额' },
          { value: 'percent', label: '显示比例' },
        ]
      : [
          { value: 'value', label: '金额' },
          { value: 'percent', label: '比例' },
        ]
  }
  if (isWide) return []
  if (type === 'sunburst') {
    return [
      { value: 'value', label: '金额' },
      { value: 'percent', label: '比例' },
    ]
  }
  return type === 'pie' || type === 'ring' ? [{ value: 'value', label: '金额' }] : []
}
