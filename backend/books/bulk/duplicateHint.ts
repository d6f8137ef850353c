import { toDate, toDay } from '../../../src/records/days'
import type { StatementParseRow } from '../../../src/records/imports'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { Entry } from '../../kept/trades'
import { tradingDayAfter } from '../../market/calendar'
import { findInstrument } from '../../market/instruments'
import { askedEntry, findKnown, isSame } from './simpleEntries'

type ReadTrade = Pick<
  StatementParseRow,
  'trade_date' | 'trade_time' | 'direction' | 'sub_type' | 'amount' | 'price' | 'quantity' | 'fee'
>

/** The day that priced an order of a fund, which stands in the books then: those of an evening wait for the next one. */
function pricedOn({ system_asset_id }: Holding, { trade_date: date, trade_time: time = '' }: ReadTrade) {
  const instrument = findInstrument(system_asset_id)
  const isLate = instrument && !instrument.exchangeTraded && time > '15:00:00'
  return isLate ? toDate(tradingDayAfter(instrument.market, toDay(date))) : date
}

/**
 * Tells of each trade of a list whether the books hold it already, or an earlier one of the list is the same: that may be
 * the same trade told twice, or another one.
 */
export function duplicateHints(account: Account) {
  const earlier = new Map<string, Entry[]>()
  /** Each record of the books answers for one row. */
  const answered = new Set<string>()
  return (holding: Holding, trade: ReadTrade, isSeparate = false): Partial<StatementParseRow> => {
    const { trade_date: tx_date, direction, sub_type, ...figures } = trade
    const item = {
      ...figures,
      tx_date,
      direction,
      sub_type: sub_type || undefined,
      settled_amount: figures.amount,
    }
    const entry = direction ? askedEntry(holding, item) : undefined
    if (!entry) return {}
    const ofDay = earlier.get(`${holding.id} ${tx_date}`) ?? []
    earlier.set(`${holding.id} ${tx_date}`, [...ofDay, entry])
    const known =
      findKnown(account, entry, answered) ??
      findKnown(account, { ...entry, date: pricedOn(holding, trade) }, answered)
    if (!known) {
      const isRepeated = !isSeparate && ofDay.some((one) => isSame(one, entry))
      return isRepeated ? { duplicate_level: 'same' } : {}
    }
    answered.add(known.id)
    return {
      duplicate_level: 'same',
      duplicate_hint_date: known.date,
      duplicate_hint: {
        date: known.date,
        direction: known.type,
        sub_type: known.sub_type ?? sub_type,
        amount: known.original_amount ?? 0,
        quantity: known.quantity || null,
      },
    }
  }
}
