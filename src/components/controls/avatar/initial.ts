import { charactersOf } from '@/api/characters'

/** Background colours for users without a picture. */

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

export function initialOf(name: string): string {
  return charactersOf(name.trim())[0]?.toUpperCase() ?? 'U'
}

/** Derived from the name, so that all devices show the same colour. */
export function initialColor(name: string): string {
  if (!name) return '#CCCCCC'
  let hash = 0
  for (let index = 0; index < name.length; index++) {
    // `<<` truncates to 32 bits, but the sum may exceed them. Don't truncate the sum, too: that would change the
    // colours.
    hash = name.charCodeAt(index) + ((hash << 5) - hash)
  }
  return colors[Math.abs(hash) % colors.length]!
}
