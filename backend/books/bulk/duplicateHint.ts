import type { StatementParseRow } from '../../../src/records/imports'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { Entry } from '../../kept/trades'
import { askedEntry, findDuplicates, isSame, recordedOn } from './simpleEntries'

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
  return (holding: Holding, trade: ReadTrade, isSeparate = false): Partial<StatementParseRow> => {
    const { trade_date: tx_date, direction, sub_type, ...figures } = trade
    if (!tx_date || !direction) return {}
    const item = {
      ...figures,
      tx_date,
      direction,
      sub_type: sub_type || undefined,
      settled_amount: figures.amount,
    }
    const [hit] = findDuplicates(account, { asset_id: holding.id, items: [item] }).items
    const entry = askedEntry(holding, item)
    const ofDay = earlier.get(`${holding.id} ${tx_date}`) ?? []
    const countSame = (entries: Entry[]) =>
      entry ? entries.filter((known) => isSame(known, entry)).length : 0
    const repeated = countSame(ofDay)
    if (entry) earlier.set(`${holding.id} ${tx_date}`, [...ofDay, entry])
    // Each record of the books answers for one row.
    if (!hit || repeated >= countSame(entry ? recordedOn(account, entry) : []))
      return repeated && !isSeparate ? { duplicate_level: 'same' } : {}
    return {
      duplicate_level: 'same',
      duplicate_hint_date: hit.matched_date,
      duplicate_hint: {
        date: hit.matched_date,
        direction: hit.direction,
        sub_type,
        amount: hit.existing_amount,
        quantity: hit.existing_quantity,
      },
    }
  }
}
