/** The position of an item in the chart library's series. */
export interface ChartItem {
  seriesIndex: number
  dataIndex: number
  /** "node" or "edge" in a Sankey chart. */
  dataType?: string
}

export interface SectorLayout {
  cx: number
  cy: number
  /** Outer (`r`) and inner (`r0`) radius. */
  r: number
  r0: number
  startAngle: number
  endAngle: number
  clockwise?: boolean
}

const fullCircle = Math.PI * 2

/** Whether a point lies in a sector. Angles grow clockwise, starting at the right. */
export function isInSector(x: number, y: number, layout: Partial<SectorLayout>): boolean {
  const { cx, cy, r, r0 = 0, startAngle, endAngle, clockwise = true } = layout
  if (cx === undefined || cy === undefined || r === undefined) return false
  if (startAngle === undefined || endAngle === undefined) return false
  const distance = Math.hypot(x - cx, y - cy)
  if (distance < r0 || distance > r) return false
  const direction = clockwise ? 1 : -1
  const fromStart = (Math.atan2(y - cy, x - cx) - startAngle) * direction
  return ((fromStart % fullCircle) + fullCircle) % fullCircle <= (endAngle - startAngle) * direction
}
