import { round } from '../../src/api/numbers'
import type { Account } from '../accounts/account'
import { fail } from '../input/apiError'
import type { Calendar } from '../market/calendar'
import { findInstrument, type Instrument } from '../market/instruments'
import { isMoneyMarketFund } from '../market/prices'
import type { Holding } from '../schema/assets'

export const newHolding: Omit<Holding, 'id' | 'portfolio_id' | 'name' | 'create_time'> = {
  system_asset_id: null,
  alias: '',
  description: '',
  type: null,
  original_currency: 'CNY',
  is_hk_connect: false,
  sort_order: null,
  enable_cost_pnl: true,
  enable_cumulative_pnl: true,
  xirr_enabled: false,
  subscription_fee_rate: null,
  dividend_mode: null,
  dividend_auto_record: false,
  linked_asset_id: null,
  cash_link_mode: 'inherit',
  tags: [],
  custom_asset_category: '',
  custom_invest_market: '',
  custom_risk_level: '',
  custom_asset_form: '',
  interest_enabled: false,
  annual_rate: null,
  interest_days_basis: 360,
  custom_start_date: '',
  custom_maturity_date: '',
  manual_holding_pnl_original: null,
  manual_cumulative_pnl_original: null,
  manual_pnl_updated_at: null,
}

/** The units that an amount buys, rounded like brokers do, so that a sale of all shown units closes the position. */
export const unitsFor = ({ type }: Holding, amount: number, price: number) =>
  round(amount / price, ['stock', 'stock_us', 'stock_hk', 'gold'].includes(type ?? '') ? 4 : 2)

export function calendarOf(holding: Holding | undefined): Calendar {
  const market = findInstrument(holding?.system_asset_id)?.market ?? 'a'
  return holding?.is_hk_connect ? 'connect' : market
}

export function requireHolding({ book }: Account, id: unknown): Holding {
  return (typeof id === 'string' ? book.holding(id) : undefined) ?? fail(404, '资产不存在或已删除')
}

/** Notes that a holding or its entries have just changed, and saves changes of the holding itself. */
export function touch(account: Account, id: string, changes: Partial<Holding> = {}): void {
  const holding = requireHolding(account, id)
  account.book.saveHolding({ ...holding, ...changes, changed_at: account.clock.now().getTime() })
}

/** The listed asset. Undefined for custom assets, and for money-market funds, as their price never changes. */
export function pricedInstrument({ system_asset_id }: Holding): Instrument | undefined {
  const instrument = findInstrument(system_asset_id)
  return instrument && !isMoneyMarketFund(instrument) ? instrument : undefined
}
