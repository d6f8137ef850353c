import { newestFirst } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { PendingTransactionRecord } from '../../../src/api/trades'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { requirePortfolio } from '../portfolios/portfolioRecord'

/** Newest first. */
export function pendingRecords(account: Account, portfolioId = ''): PendingTransactionRecord[] {
  const { book } = account
  return account
    .list('pending_records')
    .toSorted(newestFirst(({ completed_time }) => completed_time))
    .flatMap(({ asset_id, ...rest }): PendingTransactionRecord[] => {
      const holding = book.holding(asset_id)
      if (!holding || (portfolioId && holding.portfolio_id !== portfolioId)) return []
      const entry = book.entry(rest.transaction_id)
      return [
        {
          ...rest,
          status: entry ? 'completed' : 'revoked',
          transaction_id: entry?.id ?? null,
          asset_name: book.nameOf(holding),
          asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
          portfolio_id: holding.portfolio_id,
          portfolio_name: requirePortfolio(account, holding.portfolio_id).name,
          original_currency: holding.original_currency,
          // An order of a weekend or holiday got the price of the next trading day.
          ...(entry && {
            nav_date: entry.date,
            final_amount: round(entry.original_amount ?? 0, 2),
            final_price: entry.original_price,
            final_quantity: entry.quantity,
            final_fee: entry.original_fee,
          }),
        },
      ]
    })
}
