import { computed } from 'vue'
import { charactersOf } from '@/api/characters'
import { readFigure } from '@/api/numbers'
import { useUserStore } from '@/stores/user'
import { formatAmount, formatSignedMoney, type Figure } from '@/utils/format'

const hidden = '****'

/** Masks names, codes and amounts if the user hides them. All such texts on screen pass through these functions. */
export function useDesensitize() {
  const user = useUserStore()
  const desensitizeLevel = computed(() => user.desensitizeLevel)
  const shouldHideName = computed(() => desensitizeLevel.value === 'user_full')
  const shouldHideAmount = computed(() => desensitizeLevel.value !== 'none')

  function maskName(name: string | null | undefined): string {
    if (!name) return '--'
    if (!shouldHideName.value) return name
    const letters = charactersOf(name)
    const maskMiddle = (first: number, stars: string, last: number) =>
      letters.slice(0, first).join('') + stars + letters.slice(letters.length - last).join('')
    if (letters.length === 1) return '*'
    if (letters.length === 2) return maskMiddle(1, '*', 0)
    if (letters.length <= 4) return maskMiddle(1, '**', 1)
    return letters.length <= 7 ? maskMiddle(2, '***', 2) : maskMiddle(2, '***', 3)
  }

  function maskCode(code: string | null | undefined): string {
    if (!code) return '--'
    if (!shouldHideName.value) return code
    if (code.length <= 2) return code.length === 1 ? '*' : `${code[0]}*`
    return code[0] + '*'.repeat(code.length - 2) + code.at(-1)
  }

  /** A masked amount includes the currency symbol; an unmasked one only if `signed`. */
  function maskAmount(value: Figure, symbol = '¥', decimals = 2, signed = false): string {
    if (!shouldHideAmount.value) {
      return signed ? formatSignedMoney(value, symbol, decimals) : formatAmount(value, decimals)
    }
    if (!signed) return symbol + hidden
    const number = readFigure(value)
    if (number === undefined) return '--'
    return `${number > 0 ? '+' : number < 0 ? '-' : ''}${symbol}${hidden}`
  }

  /** Masks the number in a formatted text, including 万 or 亿, which would reveal its size. */
  function maskFormatted(text: string | null | undefined): string {
    if (!text) return '--'
    if (!shouldHideAmount.value) return text
    if (/\d/.test(text)) return text.replace(/\d[\d,.]*[万亿]?/, hidden)
    const point = Math.max(text.lastIndexOf(','), text.lastIndexOf('.'))
    return point < 0 ? hidden : text.slice(0, point) + hidden + text.slice(point + 1)
  }

  /** Like `maskFormatted`, but texts without digits, e.g. "--", stay. */
  const maskFigure = (text = '') => (/\d/.test(text) ? maskFormatted(text) : text)

  /** Masks each number in a text, e.g. in "100.00 → 87.50". */
  const maskEachFigure = (text: string) =>
    shouldHideAmount.value ? text.replace(/\d[\d,.]*/g, hidden) : text

  /** Masks the quoted names in a message from the backend. */
  const maskQuoted = (text: string) => text.replace(/「([^」]+)/g, (_, name: string) => `「${maskName(name)}`)

  return {
    desensitizeLevel,
    shouldHideName,
    maskName,
    maskCode,
    maskAmount,
    maskFormatted,
    maskFigure,
    maskEachFigure,
    maskQuoted,
  }
}
