import { instruments, type Instrument } from '../../market/instruments'
import { newestPrice } from '../../market/prices'
import { isFarFrom } from '../../pictures/words'

/** An asset as named by users and platforms. */
export interface Named {
  name: string
  code?: string
}

const normalize = (name: string) => name.toLowerCase().replace(/[\s()\[\]·.…]/g, '')
const namesOf = ({ name, displayName = '' }: Instrument) => [name, displayName].filter(Boolean).map(normalize)
const withoutClass = (name: string) => name.replace(/[a-e]$/, '')

/**
 * Whether the name has something in common with the asset's. Otherwise, a misread digit in the code would lead to
 * another asset.
 */
function hasSimilarName(instrument: Instrument, name: string): boolean {
  const read = normalize(name)
  const pairs = Array.from({ length: Math.max(0, read.length - 1) }, (_, index) =>
    read.slice(index, index + 2),
  )
  return !pairs.length || pairs.some((pair) => namesOf(instrument).some((other) => other.includes(pair)))
}

export const instrumentsWithCode = (code: string) =>
  instruments.filter((one) => one.code === code.toUpperCase().replace(/^(SH|SZ|HK)|\.[A-Z]{2}$/g, ''))

interface Priced extends Named {
  nav?: number | null
}

/** Funds and shares may have the same code and similar names, so the price is compared, too. */
export const matchesNameAndPrice = (instrument: Instrument, { name, nav }: Priced, today: string) =>
  hasSimilarName(instrument, name) && !(nav && isFarFrom(nav, newestPrice(instrument, today).price))

/** The exchange-traded asset with this code. Spreadsheets may have removed leading zeros. */
export const findTraded = (row: Priced & { code: string }, today: string) =>
  [0, 5, 6]
    .flatMap((length) => instrumentsWithCode(row.code.padStart(length, '0')))
    .find((one) => one.exchangeTraded && (/^[A-Z]/.test(one.code) || matchesNameAndPrice(one, row, today)))

/** Finds an asset by its code, or else by its name, which may be cut off. A fund's share class is never guessed. */
export function findNamed({ name, code }: Named): Instrument | 'ambiguous' | undefined {
  const coded = code
    ? instrumentsWithCode(code).filter((one) => name === code || hasSimilarName(one, name))
    : []
  if (coded.length) return coded[0]
  const read = normalize(name)
  const exact = instruments.filter((one) => namesOf(one).includes(read))
  if (exact.length) return exact[0]
  if (read.length < 4) return undefined
  // The text may start with the code.
  const ending = instruments.filter((one) =>
    namesOf(one).some((other) => other.length > 5 && read.endsWith(other)),
  )
  if (ending.length === 1) return ending[0]
  const startingWithName = instruments.filter((one) =>
    namesOf(one).some((other) => other.startsWith(withoutClass(read))),
  )
  const isCutShort = (one: Instrument) =>
    namesOf(one).some((other) => other.startsWith(read) && !/[a-e]$/.test(other))
  // A fund that is sold on and off the exchange exists twice, with the same code.
  const isOne = startingWithName.every(({ code }) => code === startingWithName[0]!.code)
  if (isOne && startingWithName[0] && isCutShort(startingWithName[0])) return startingWithName[0]
  return startingWithName.length ? 'ambiguous' : undefined
}

/** Whether a name that is cut off or lacks the share class may be this asset's. */
export const mayHaveName = (instrument: Instrument, name: string) =>
  normalize(name).length >= 4 &&
  namesOf(instrument).some((other) => other.startsWith(withoutClass(normalize(name))))
