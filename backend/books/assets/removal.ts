import type { CashEntry, MoneyBack } from '../../../src/api/cash'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { cashSettings } from '../cash/cash'
import { settlementCurrency } from '../display'
import { isBaseline } from '../entryEffects'
import { groupBy } from '../groupBy'
import { releaseCounterpart, removeMoney } from '../trades/editing'

/**
 * Returns the trades whose payments are undone when the holding is deleted. A closed position has none. Entries that
 * only pay for trades in other holdings are left out.
 */
function tradesToUndo({ book }: Account, holding: Holding): Entry[] {
  if (book.valuation(holding).cleared) return []
  return book.entries(holding.id).filter((entry) => entry.linked_role !== 'counterpart')
}

/** The money that returns to cash accounts and other assets if these holdings are deleted, by currency. */
export function moneyBack(account: Account, holdings: Holding[]): MoneyBack[] {
  const { book, today } = account
  const movements = holdings
    .flatMap((holding) => tradesToUndo(account, holding))
    // A transfer with a future date hasn't moved money yet.
    .filter(({ date }) => date <= today)
    .flatMap(({ id, linked_transaction_id }) => {
      const moved: Pick<CashEntry, 'currency' | 'direction' | 'amount'>[] = book.cash.entriesOf(id)
      const counterpart = book.entry(linked_transaction_id ?? '')
      const payer = book.holding(counterpart?.asset_id ?? '')
      if (!counterpart || !payer || holdings.includes(payer)) return moved
      // A later calibration of a money-market fund already includes the payment, so its balance stays.
      const entries = payer.system_asset_id ? book.entries(payer.id) : []
      if (entries.slice(entries.indexOf(counterpart)).some(isBaseline)) return moved
      const direction = counterpart.type === 'sell' ? 'out' : 'in'
      return [
        ...moved,
        { currency: settlementCurrency(payer), direction, amount: counterpart.original_amount ?? 0 },
      ]
    })
  return [...groupBy(movements, ({ currency }) => currency)]
    .map(([currency, ofOne]) => ({
      currency,
      amount: sum(ofOne.map(({ direction, amount }) => (direction === 'out' ? amount : -amount))),
    }))
    .filter(({ amount }) => amount)
}

/** Deletes holdings with their trades, plans and other data. */
export function removeHoldings(account: Account, holdings: Holding[]): void {
  const undone = holdings.flatMap((holding) => tradesToUndo(account, holding))
  for (const entry of undone) removeMoney(account, entry)
  for (const { id } of holdings) removeHolding(account, id)
}

/** Deletes a holding and its data. Linked trades in other holdings stay, as independent entries. */
function removeHolding(account: Account, id: string) {
  const { book } = account
  for (const entry of book.entries(id)) releaseCounterpart(account, entry)
  book.removeHolding(id)
  for (const anchor of account.list('price_anchors')) {
    if (anchor.asset_id === id) account.remove('price_anchors', anchor.id)
  }
  for (const dividend of account.list('dividend_records')) {
    if (dividend.asset_id === id) account.remove('dividend_records', dividend.id)
  }
  unlinkAsPayer(account, id)
}

/** Removes the holding as the payment account of other holdings and plans. */
function unlinkAsPayer(account: Account, id: string) {
  const { book } = account
  for (const holding of book.holdings()) {
    if (holding.linked_asset_id === id) book.saveHolding({ ...holding, linked_asset_id: null })
  }
  for (const plan of account.list('recurring_plans')) {
    if (plan.asset_id === id) account.remove('recurring_plans', plan.id)
    else if (plan.linked_asset_id === id) {
      account.put('recurring_plans', plan.id, { ...plan, linked_asset_id: null })
    }
  }
  for (const execution of account.list('plan_executions')) {
    if (execution.asset_id === id) account.remove('plan_executions', execution.id)
  }
  for (const order of account.list('pending_transactions')) {
    if (order.asset_id === id) account.remove('pending_transactions', order.id)
    else if (order.linked_asset_id === id) {
      account.put('pending_transactions', order.id, { ...order, linked_asset_id: null })
    }
  }
  for (const order of account.list('pending_records')) {
    if (order.asset_id === id) account.remove('pending_records', order.id)
  }
  for (const plan of account.list('repayment_plans')) {
    if (plan.linked_asset_id === id) {
      account.put('repayment_plans', plan.id, { ...plan, linked_asset_id: null })
    }
  }
  const settings = cashSettings(account)
  if (settings.excluded_asset_ids.includes(id)) {
    const excluded_asset_ids = settings.excluded_asset_ids.filter((excluded) => excluded !== id)
    account.put('cash_settings', 'settings', { ...settings, excluded_asset_ids })
  }
}
