/** What stands for a person without a picture. */

const colors = [
  '#1890FF',
  '#2F54EB',
  '#722ED1',
  '#EB2F96',
  '#F5222D',
  '#FA541C',
  '#FA8C16',
  '#FAAD14',
  '#A0D911',
  '#52C41A',
  '#13C2C2',
]

/** The name's first character, also where it takes two code units. */
export function initialOf(name: string): string {
  return [...name.trim()][0]?.toUpperCase() ?? 'U'
}

/** The same name has the same colour on every device. */
export function initialColor(name: string): string {
  if (!name) return '#CCCCCC'
  let hash = 0
  for (let index = 0; index < name.length; index++) {
    // Only the shift works in 32 bits; the rest is exact, and the hash may leave that range.
    hash = name.charCodeAt(index) + ((hash << 5) - hash)
  }
  return colors[Math.abs(hash) % colors.length]!
}
