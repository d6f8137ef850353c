import type { CashLinkCandidate } from '../../../src/api/cash'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import { settlementCurrency } from '../display'

/** The holdings whose trades can change cash, by the currency of the cash account. */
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
        is_cash_like: instrument ? isMoneyMarketFund(instrument) : holding.type === 'cash',
      }
    })
    .filter(({ name, code }) => `${name} ${code}`.toLowerCase().includes(searchText))
}
