import {
  cashEntryTypes,
  type CashEntry,
  type CashEntryFilter,
  type CashEntryYear,
  type CashFlows,
} from '../../../src/api/cash'
import { newestFirst } from '../../../src/api/days'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readNumber, readText, type Body } from '../../input/body'
import { groupBy } from '../groupBy'
import { bookCash, cashAccounts, findCashAccount, requireCashAccount } from './cash'

/** The entry with its holding's current name and portfolio, without references to deleted trades and portfolios. */
function withHolding({ book, get }: Account, entry: CashEntry): CashEntry {
  const holding = book.holding(entry.asset_id ?? '')
  const transaction_id = book.entry(entry.transaction_id ?? '') && entry.transaction_id
  return {
    ...entry,
    transaction_id: transaction_id ?? null,
    ...(holding
      ? { asset_name: book.nameOf(holding), portfolio_id: holding.portfolio_id }
      : { portfolio_id: get('portfolios', entry.portfolio_id)?.id }),
  }
}

const chosen = (list: string | undefined) => (list ? new Set(list.split(',')) : undefined)

/** The entries of one account, newest first. */
export function listCashEntries(account: Account, currency: string, filter: CashEntryFilter): CashEntry[] {
  const categories = chosen(filter.categories)
  const assets = chosen(filter.asset_ids)
  const { portfolio_id: portfolio } = filter
  const matchesFilter = (entry: CashEntry) =>
    (!categories || categories.has(entry.transaction_type || 'manual')) &&
    (!assets || assets.has(entry.asset_id ?? '')) &&
    (!portfolio || (entry.asset_id && portfolio === (entry.portfolio_id || 'ungrouped')))
  // A transfer with a future date hasn't changed the balance yet.
  const booked = account.book.cash.entries(currency).filter(({ entry_date }) => entry_date <= account.today)
  return booked
    .map((entry) => withHolding(account, entry))
    .filter(matchesFilter)
    .reverse()
    .sort(newestFirst(({ entry_date }) => entry_date))
}

export function flowsOf(entries: CashEntry[]): CashFlows {
  const total = (side: string) =>
    sum(entries.filter(({ direction }) => direction === side).map(({ amount }) => amount))
  return { in_total: total('in'), out_total: total('out'), count: entries.length }
}

export const cashYears = (entries: CashEntry[]): CashEntryYear[] =>
  [...groupBy(entries, ({ entry_date }) => entry_date.slice(0, 4))].map(([year, ofYear]) => ({
    year,
    ...flowsOf(ofYear),
    months: [...groupBy(ofYear, ({ entry_date }) => entry_date.slice(0, 7))].map(([month, ofMonth]) => ({
      month,
      ...flowsOf(ofMonth),
    })),
  }))

/** Records a deposit, a withdrawal, or a correction to the given balance. */
export function recordByHand(account: Account, body: Body): { id: string } | undefined {
  const currency = readText(body.currency, '币种')
  const cash = requireCashAccount(account, findCashAccount(account, currency).id, currency)
  const entry_type = oneOf(body.entry_type, cashEntryTypes, '类型')
  const remark = readText(body.remark, '备注', 255)
  const sent = readNumber(entry_type === 'adjust' ? body.target_balance : body.amount, '金额')
  const stated = sent === undefined ? -1 : round(sent, 2)
  if (stated < 0 || (stated === 0 && entry_type !== 'adjust')) fail(422, '请输入正确金额')
  const { balance } = cashAccounts(account).find(({ id }) => id === cash.id)!
  const change =
    entry_type === 'adjust' ? round(stated - balance, 2) : entry_type === 'deposit' ? stated : -stated
  if (!change) return undefined
  return bookCash(account, cash, {
    direction: change > 0 ? 'in' : 'out',
    amount: Math.abs(change),
    entry_date: account.today,
    entry_type,
    remark,
  })
}

/** Deletes a cash entry. If it belongs to a trade, `fromTrade` is required, and the trade stays. */
export function removeCashEntry(account: Account, id: string, fromTrade: boolean): void {
  const { book } = account
  const entry = account.get('cash_entries', id) ?? fail(404, '这笔流水不存在或已删除')
  const trade = book.entry(entry.transaction_id ?? '')
  if (trade && !fromTrade) fail(422, '这笔流水由交易产生，请在交易详情里处理')
  book.cash.removeEntry(entry)
  if (trade) book.saveEntry({ ...trade, cash_account_id: null })
}
