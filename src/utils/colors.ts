/** The palette for colours that users choose, e.g. for tags. */

export const colorSwatches = [
  ...['#E53935', '#FB8C00', '#FDD835', '#43A047', '#00ACC1', '#1E88E5', '#8E24AA', '#D81B60', '#6D4C41'],
  ...['#546E7A', '#FF6B6B', '#FFB74D', '#FFF176', '#81C784', '#4DD0E1', '#64B5F6', '#BA68C8', '#F06292'],
  ...['#A1887F', '#90A4AE'],
]

const hexColor = /^#[0-9a-f]{6}$/i

export function readColor(text: string): string | undefined {
  const color = text.trim()
  return hexColor.test(color) ? color : undefined
}

export function withRecentColor(recent: string[], color: string): string[] {
  return [color, ...recent.filter((each) => each !== color)].slice(0, 10)
}
