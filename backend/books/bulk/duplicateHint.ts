import type { StatementParseRow } from '../../../src/records/imports'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { Entry } from '../../kept/trades'
import { askedEntry, findKnown, isSame } from './simpleEntries'

type ReadTrade = Pick<
  StatementParseRow,
  'trade_date' | 'direction' | 'sub_type' | 'amount' | 'price' | 'quantity' | 'fee'
>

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
    const known = findKnown(account, entry, answered)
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
