import { round } from '../../../src/api/numbers'
import type { RecurringPlan } from '../../../src/api/plans'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { StoredPlan } from '../../schema/plans'
import { calendarOf } from '../holding'
import { openDay } from './schedule'

/** The plan's next date, moved if it isn't a trading day any more, e.g. since the holding uses Hong Kong Connect. */
export const nextDateOf = (plan: StoredPlan, holding: Holding | undefined) =>
  plan.next_execute_date && openDay(plan, plan.next_execute_date, calendarOf(holding))

/**
 * The plan's amounts on a date. For Hong Kong Connect, the typed amount in CNY is constant; the amount in HKD depends
 * on the rate.
 */
export function amountsOn(holding: Holding, plan: StoredPlan, date: string) {
  const { amount, fee_value, fee_mode, confirmed_rate } = plan
  if (!holding.is_hk_connect || !confirmed_rate) return { amount, fee_value }
  const rate = exchangeRate(holding.original_currency, date)
  const atCurrentRate = <Value>(own: Value) =>
    own === null || own === undefined ? own : round(round(Number(own) * confirmed_rate, 2) / rate, 2)
  return {
    amount: atCurrentRate(amount),
    fee_value: fee_mode === 'percent' ? fee_value : atCurrentRate(fee_value),
    exchange_rate: rate,
  }
}

/** A plan with the current name and exchange rate of its holding. */
export function planRecord({ book, today }: Account, stored: StoredPlan): RecurringPlan {
  const { last_date: _last, confirmed_rate: _rate, follows_payer: _follows, ...plan } = stored
  const holding = book.holding(plan.asset_id)
  if (!holding) return plan
  return {
    ...plan,
    ...amountsOn(holding, stored, today),
    next_execute_date: nextDateOf(stored, holding),
    portfolio_id: holding.portfolio_id,
    asset_name: book.nameOf(holding),
    asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
    asset_type: holding.type,
    is_custom: !holding.system_asset_id,
    is_hk_connect: holding.is_hk_connect,
    original_currency: holding.original_currency,
    exchange_rate: exchangeRate(holding.original_currency, today),
  }
}
