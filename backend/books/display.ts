import { round } from '../../src/api/numbers'
import type { PortfolioDisplaySettings } from '../../src/api/portfolios'
import type { Account } from '../accounts/account'
import { exchangeRate, isCurrency } from '../market/currencies'
import type { Holding } from '../schema/assets'
import type { StoredPortfolio } from '../schema/portfolios'
import type { Money } from './position'

export const defaultDisplay: PortfolioDisplaySettings = {
  asset_card_view: 'standard',
  asset_sort: 'custom',
  enable_holding_days: false,
  display_currency: 'AUTO',
}

/** The user's currency for totals. */
export function mainCurrency(account: Account): string {
  const code = account.setting('display_main_currency')
  return isCurrency(code) ? code : 'CNY'
}

/**
 * Whether profits are shown with the part caused by exchange rates. Profits in other currencies than CNY have no such
 * part; see `toDisplayCurrency`.
 */
export const showsFxProfit = (account: Account): boolean =>
  mainCurrency(account) === 'CNY' && account.setting('display_fx_pnl') !== false

/** The currency in which the trades of a holding are paid and its figures are shown. */
export const settlementCurrency = (holding: Holding) =>
  holding.is_hk_connect ? 'CNY' : holding.original_currency

/**
 * A portfolio's currency for totals: the chosen one, or else the foreign one that all its holdings share, or else the
 * user's.
 */
export function portfolioCurrency(account: Account, portfolio: StoredPortfolio): string {
  const chosen = portfolio.settings.display_currency.toUpperCase()
  if (isCurrency(chosen)) return chosen
  if (chosen !== 'GLOBAL') {
    const { book } = account
    const held = book.holdings().filter((holding) => holding.portfolio_id === portfolio.id)
    const currencies = new Set(
      held.filter((holding) => !book.valuation(holding).cleared).map(settlementCurrency),
    )
    const [only] = currencies
    if (currencies.size === 1 && only !== 'CNY') return only!
  }
  return mainCurrency(account)
}

/**
 * Converts an amount of a holding or a debt. An amount in its own currency isn't converted, so that it is equal on all
 * pages.
 */
export function toDisplayCurrency(
  currency: string,
  money: Money,
  { original_currency, is_hk_connect }: Pick<Holding, 'original_currency'> & Partial<Holding>,
  date: string,
): number {
  if (currency === 'CNY') return money.cny
  // Hong Kong Connect is settled in CNY.
  if (is_hk_connect) return fromCny(money.cny, currency, date)
  if (currency === original_currency) return money.own
  // In CNY, a profit in HKD includes the change of HKD to CNY. In USD it must not, so convert the amount in HKD.
  return fromCny(round(money.own * exchangeRate(original_currency, date), 2), currency, date)
}

/** Splits a profit into the parts caused by the price and by the exchange rate. */
export function splitProfit(money: Money, rate: number): { asset: number; fx: number } {
  const asset = round(money.own * rate, 2)
  return { asset, fx: round(money.cny - asset, 2) }
}

export const fromCny = (amount: number, currency: string, date: string) =>
  round(amount / exchangeRate(currency, date), 2)
