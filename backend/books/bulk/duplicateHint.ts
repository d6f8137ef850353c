import type { StatementParseRow } from '../../../src/records/imports'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import { findDuplicates } from './simpleEntries'

type ReadTrade = Pick<
  StatementParseRow,
  'trade_date' | 'direction' | 'sub_type' | 'amount' | 'price' | 'quantity' | 'fee'
>

/** What the books hold already of a trade that was read somewhere. */
export function duplicateHint(
  account: Account,
  holding: Holding,
  trade: ReadTrade,
): Partial<StatementParseRow> {
  const { trade_date: tx_date, direction, sub_type, ...figures } = trade
  if (!tx_date || !direction) return {}
  const item = { ...figures, tx_date, direction, sub_type: sub_type || undefined }
  const [hit] = findDuplicates(account, { asset_id: holding.id, items: [item] }).items
  if (!hit) return {}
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
