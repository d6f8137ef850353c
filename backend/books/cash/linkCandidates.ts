import type { CashLinkCandidate } from '../../../src/api/cash'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import { settlementCurrency } from '../display'

/**
 * Searches the holdings by name or code. `currency` is that of the cash account that can pay for a holding's trades.
 */
export function linkCandidates({ book, get }: Account, keyword = ''): CashLinkCandidate[] {
  const searchText = keyword.trim().toLowerCase()
  return book
    .holdings()
    .map((holding) => {
      const instrument = findInstrument(holding.system_asset_id)
      return {
        id: holding.id,
        name: book.nameOf(holding),
        code: instrument?.code ?? '',
        currency: settlementCurrency(holding),
        portfolio_name: get('portfolios', holding.portfolio_id)?.name ?? '',
        is_cash_like: instrument ? isMoneyMarketFund(instrument) : holding.custom_asset_category === '现金类',
      }
    })
    .filter(({ name, code }) => `${name} ${code}`.toLowerCase().includes(searchText))
}
