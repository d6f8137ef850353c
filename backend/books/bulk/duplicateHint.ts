import { toDate, toDay } from '../../../src/api/days'
import type { StatementParseRow } from '../../../src/api/imports'
import type { Account } from '../../accounts/account'
import { tradingDayAfter } from '../../market/calendar'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { askedEntry, isSame, waysToKnow } from './simpleEntries'

type ReadTrade = Pick<
  StatementParseRow,
  'trade_date' | 'trade_time' | 'direction' | 'sub_type' | 'amount' | 'price' | 'quantity' | 'fee'
>
interface Told {
  holding: Holding
  trade: ReadTrade
  /** Another trade than its equals in the list. */
  isSeparate?: boolean
}

function readAsked({ holding, trade }: Told): Entry | undefined {
  const { trade_date: tx_date, direction, sub_type, ...figures } = trade
  const item = { ...figures, tx_date, direction, sub_type: sub_type || undefined }
  return direction ? askedEntry(holding, { ...item, settled_amount: figures.amount }) : undefined
}

/** The day that priced an order of a fund, which stands in the books then: those of an evening wait for the next one. */
function pricedOn({ holding, trade: { trade_date: date, trade_time: time = '' } }: Told): string {
  const instrument = findInstrument(holding.system_asset_id)
  const isLate = instrument && !instrument.exchangeTraded && time > '15:00:00'
  return isLate ? toDate(tradingDayAfter(instrument.market, toDay(date))) : date
}

/**
 * What the books hold of these trades. Each record answers for one of them, and for the one that it surely is before any that
 * it may be, since equal trades lie side by side where somebody saves the same amount every day.
 */
function findKnown(account: Account, list: Told[], asked: (Entry | undefined)[]): (Entry | undefined)[] {
  const found: (Entry | undefined)[] = list.map(() => undefined)
  const answered = new Set<string>()
  const priced = asked.map((entry, place) => entry && { ...entry, date: pricedOn(list[place]!) })
  for (const entries of [asked, priced]) {
    for (const find of waysToKnow) {
      for (const [place, entry] of entries.entries()) {
        if (!entry || found[place]) continue
        const known = find(account, entry).find(({ id }) => !answered.has(id))
        if (known) answered.add(known.id)
        found[place] = known
      }
    }
  }
  return found
}

/**
 * Tells of each trade of a list whether the books hold it already, or an earlier one of the list is the same: that may be
 * the same trade told twice, or another one.
 */
export function duplicateHints(account: Account, list: Told[]): Partial<StatementParseRow>[] {
  const asked = list.map(readAsked)
  const found = findKnown(account, list, asked)
  const earlier = new Map<string, Entry[]>()
  return list.map(({ holding, trade, isSeparate }, place) => {
    const entry = asked[place]
    if (!entry) return {}
    const day = `${holding.id} ${entry.date}`
    const ofDay = earlier.get(day) ?? []
    earlier.set(day, [...ofDay, entry])
    const known = found[place]
    if (!known) {
      const isRepeated = !isSeparate && ofDay.some((one) => isSame(one, entry))
      return isRepeated ? { duplicate_level: 'same' } : {}
    }
    return {
      duplicate_level: 'same',
      duplicate_hint_date: known.date,
      duplicate_hint: {
        date: known.date,
        direction: known.type,
        sub_type: known.sub_type ?? trade.sub_type,
        amount: known.original_amount ?? 0,
        quantity: known.quantity || null,
      },
    }
  })
}
