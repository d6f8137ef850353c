import { computed } from 'vue'
import { readFigure } from '@/api/numbers'
import { useUserStore } from '@/stores/user'
import { formatAmount, formatSignedMoney, type Figure } from '@/utils/format'

const hidden = '****'

/** Every name, code and amount on screen passes through here: the user may want them hidden. */
export function useDesensitize() {
  const user = useUserStore()
  const desensitizeLevel = computed(() => user.desensitizeLevel)
  const shouldHideName = computed(() => desensitizeLevel.value === 'user_full')
  const shouldHideAmount = computed(() => desensitizeLevel.value !== 'none')

  function maskName(name: string | null | undefined): string {
    if (!name) return '--'
    if (!shouldHideName.value) return name
    const letters = [...name]
    const ends = (first: number, stars: string, last: number) =>
      letters.slice(0, first).join('') + stars + letters.slice(letters.length - last).join('')
    if (letters.length === 1) return '*'
    if (letters.length === 2) return ends(1, '*', 0)
    if (letters.length <= 4) return ends(1, '**', 1)
    return letters.length <= 7 ? ends(2, '***', 2) : ends(2, '***', 3)
  }

  function maskCode(code: string | null | undefined): string {
    if (!code) return '--'
    if (!shouldHideName.value) return code
    if (code.length <= 2) return code.length === 1 ? '*' : `${code[0]}*`
    return code[0] + '*'.repeat(code.length - 2) + code.at(-1)
  }

  /** Masked it carries its symbol; not masked only a signed amount does. */
  function maskAmount(value: Figure, symbol = '¥', decimals = 2, signed = false): string {
    if (!shouldHideAmount.value) {
      return signed ? formatSignedMoney(value, symbol, decimals) : formatAmount(value, decimals)
    }
    if (!signed) return symbol + hidden
    const number = readFigure(value)
    if (number === undefined) return '--'
    return `${number > 0 ? '+' : number < 0 ? '-' : ''}${symbol}${hidden}`
  }

  /** Hides the figure in a text that is formatted already; "1.2万" doesn't tell either that it has five digits. */
  function maskFormatted(text: string | null | undefined): string {
    if (!text) return '--'
    if (!shouldHideAmount.value) return text
    if (/\d/.test(text)) return text.replace(/\d[\d,.]*[万亿]?/, hidden)
    const point = Math.max(text.lastIndexOf(','), text.lastIndexOf('.'))
    return point < 0 ? hidden : text.slice(0, point) + hidden + text.slice(point + 1)
  }

  /**
   * The same for what tells as much as the amount beside it: prices, rates of profit and of debt. Where there is no
   * figure, as in "--", there is none to hide.
   */
  const maskFigure = (text = '') => (/\d/.test(text) ? maskFormatted(text) : text)

  /** Hides each figure of a line, such as "100.00 → 87.50". */
  const maskEachFigure = (text: string) =>
    shouldHideAmount.value ? text.replace(/\d[\d,.]*/g, hidden) : text

  /** Hides the names that a sentence of the service quotes. */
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
