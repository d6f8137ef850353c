import { charactersOf } from '@/api/characters'
import { maxAvatarCharacters } from '@/api/portfolios'

/** A character of a portfolio's badge with its square cell, in rpx. */
export interface Glyph {
  character: string
  left: number
  top: number
  size: number
}

const scales = [0.46, 0.46, 0.4, 0.34, 0.32]

/** The user's own text, or else the initials of the name. */
export function avatarLetters(text: string | null | undefined, name: string | null | undefined): string[] {
  const typed = text?.trim()
  if (typed) return charactersOf(typed).slice(0, maxAvatarCharacters)
  const letters = charactersOf((name ?? '').trim())
  const [first = 'P'] = letters
  return /[a-z]/i.test(first) ? [first.toUpperCase()] : letters.slice(0, 2)
}

/** Places two characters side by side, and three or four in two rows. */
export function placeGlyphs(letters: string[], edge: number): Glyph[] {
  const count = letters.length
  const size = Math.round(edge * (scales[count] ?? 0.32))
  const middle = Math.round((edge - size) / 2)
  const gap = ((edge - 2 * size) / 3) * 0.5
  const margin = (edge - 2 * size - gap) / 2
  const near = Math.round(margin)
  const far = Math.round(margin + size + gap)
  return letters.map((character, index) => {
    const isLastOfThree = count === 3 && index === 2
    return {
      character,
      size,
      left: count === 1 || isLastOfThree ? middle : index % 2 ? far : near,
      top: count <= 2 ? middle : index < 2 ? near : far,
    }
  })
}
