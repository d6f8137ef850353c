import { dayInChina } from '../../../src/api/days'
import { isClose } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { pricingDay } from '../../market/prices'
import type { Entry } from '../../schema/trades'
import { isIncoming } from '../plans/executions'
import { usualFunding } from '../trades/usualFunding'

interface WaitingTrade {
  asset_id: unknown
  type: 'buy' | 'sell'
  /** Lists may contain the day of the order or that of its price. */
  orderedOn: string
  date: string
  amount: number | null
  quantity: number | null
}

/** The trades that will be booked when their price is published, and the sales of other assets that pay for them. */
export function waitingTrades(account: Account): WaitingTrade[] {
  const { book } = account
  const executions = account.list('plan_executions').flatMap((execution) => {
    const holding = book.holding(execution.asset_id)
    if (execution.status !== 'pending' || !holding) return []
    const { type, scheduled_date: nav_date, linked_asset_id } = execution
    const direction = isIncoming(type) ? ('buy' as const) : ('sell' as const)
    return { ...execution, direction, nav_date, ...usualFunding(account, holding, linked_asset_id) }
  })
  return [...account.list('pending_transactions'), ...executions].flatMap((order): WaitingTrade[] => {
    const { asset_id, direction: type, nav_date, create_time, amount, quantity, linked_asset_id } = order
    const instrument = findInstrument(book.holding(asset_id)?.system_asset_id)
    if (!instrument) return []
    const createdOn = create_time ? dayInChina(create_time) : nav_date
    const orderedOn = createdOn < nav_date ? createdOn : nav_date
    const trade = { asset_id, type, orderedOn, date: pricingDay(instrument, nav_date), amount, quantity }
    const payment = { ...trade, asset_id: linked_asset_id, type: 'sell' as const, quantity: null }
    return type === 'buy' && linked_asset_id ? [trade, payment] : [trade]
  })
}

/** Removes the first of the waiting trades that is equal to the entry, and returns it. */
export function takeWaiting(waiting: WaitingTrade[], entry: Entry): WaitingTrade | undefined {
  const index = waiting.findIndex(
    ({ asset_id, type, orderedOn, date, amount, quantity }) =>
      entry.asset_id === asset_id &&
      entry.type === type &&
      entry.date >= orderedOn &&
      entry.date <= date &&
      (isClose(amount ?? NaN, entry.original_amount ?? 0) || isClose(quantity ?? NaN, entry.quantity ?? 0)),
  )
  return index < 0 ? undefined : waiting.splice(index, 1)[0]
}
