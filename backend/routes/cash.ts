import {
  createCashEntry,
  deleteCashEntry,
  getCashAccountEntries,
  getCashAccountMonths,
  getCashAccounts,
  getCashEntries,
  getCashEntry,
  getCashInterestDays,
  getCashInterestMonths,
  getCashLink,
  getCashLinkCandidates,
  getCashSettings,
  getCashSummary,
  getMoneyBack,
  markCashIntro,
  setCashLink,
  toggleCashAccount,
  updateCashInterest,
  updateCashSettings,
  type AssetCashLink,
  type CashSettings,
} from '../../src/api/cash'
import type { Account } from '../accounts/account'
import { moneyBack } from '../books/assets/removal'
import { cashAccounts, cashSettings, ensureCashAccount, findCashAccount } from '../books/cash/cash'
import { cashYears, flowsOf, listCashEntries, recordByHand, removeCashEntry } from '../books/cash/cashEntries'
import { cashInterest, interestTotals, interestYears, setCashInterest } from '../books/cash/cashInterest'
import { linkCandidates } from '../books/cash/linkCandidates'
import { mainCurrency } from '../books/display'
import { requireHolding } from '../books/holding'
import { updatePayers } from '../books/plans/plans'
import { holdingsOf } from '../books/portfolios/portfolioRecord'
import { createdResponse, serve } from '../http/serve'
import { oneOf } from '../input/body'
import { rangeOf } from '../input/paging'
import type { Holding } from '../schema/assets'

const saveSettings = (account: Account, changes: CashSettings) =>
  account.put('cash_settings', 'settings', { ...cashSettings(account), ...changes })

export const cash = [
  serve(getCashSettings, ({ account }) => cashSettings(account)),
  serve(updateCashSettings, ({ account, body }) => {
    const changes: CashSettings = {}
    if ('include_in_total' in body) changes.include_in_total = body.include_in_total === true
    if ('link_mode' in body) changes.link_mode = oneOf(body.link_mode, ['auto', 'manual'], '关联方式')
    if (Array.isArray(body.excluded_asset_ids))
      changes.excluded_asset_ids = body.excluded_asset_ids.map(String)
    saveSettings(account, changes)
  }),
  serve(markCashIntro, ({ account, body }) => {
    const field = oneOf(body.field, ['negative_prompt_shown_at'], '字段')
    saveSettings(account, { [field]: account.clock.now().toISOString() })
  }),

  serve(getCashAccounts, ({ account, ensure, include_disabled, currency }) => {
    if (ensure === 'true') ensureCashAccount(account, currency || 'CNY')
    return cashAccounts(account)
      .filter(
        (cash) => (include_disabled !== 'false' || cash.enabled) && (!currency || cash.currency === currency),
      )
      .map((cash) => ({ ...cash, ...interestTotals(account, cash.currency) }))
  }),
  serve(toggleCashAccount, ({ account, currency, body }) => {
    account.book.cash.saveAccount({ ...findCashAccount(account, currency), enabled: body.enabled === true })
  }),
  serve(getCashSummary, ({ account }) => ({
    display_currency: mainCurrency(account),
    accounts: cashAccounts(account),
  })),
  serve(getCashAccountEntries, ({ account, currency, limit, offset, start_date, end_date, ...filter }) => {
    const entries = listCashEntries(account, currency, filter).filter(
      ({ entry_date: date }) => (!start_date || date >= start_date) && (!end_date || date <= end_date),
    )
    return { items: rangeOf(entries, { skip: offset, limit: limit ?? 200 }), summary: flowsOf(entries) }
  }),
  serve(getCashAccountMonths, ({ account, currency, ...filter }) =>
    cashYears(listCashEntries(account, currency, filter)),
  ),
  serve(createCashEntry, ({ account, body }) => createdResponse(recordByHand(account, body))),
  serve(deleteCashEntry, ({ account, id, unlink_from_transaction }) =>
    removeCashEntry(account, id, unlink_from_transaction === 'true'),
  ),

  serve(updateCashInterest, ({ account, currency, body }) => setCashInterest(account, currency, body)),
  serve(getCashInterestMonths, ({ account, currency }) => interestYears(cashInterest(account, currency))),
  serve(getCashInterestDays, ({ account, currency, month }) =>
    cashInterest(account, currency).filter(({ record_date }) => record_date.startsWith(month ?? '')),
  ),

  serve(getCashEntries, ({ account, ids = '' }) => {
    const transactionIds = new Set(ids.split(',').slice(0, 100))
    return [...transactionIds].flatMap((id) => account.book.cash.entriesOf(id))
  }),
  serve(getCashEntry, ({ account, id }) => account.book.cash.entriesOf(id)[0] ?? null),

  serve(getMoneyBack, ({ account, asset_id, portfolio_id }) =>
    moneyBack(
      account,
      portfolio_id ? holdingsOf(account.book, portfolio_id) : [requireHolding(account, asset_id)],
    ),
  ),

  serve(getCashLinkCandidates, ({ account, keyword }) => linkCandidates(account, keyword)),
  serve(getCashLink, ({ account, id }) => linkOf(account, requireHolding(account, id))),
  serve(setCashLink, ({ account, id, body }) => {
    const cash_link_mode = oneOf(body.mode, ['inherit', 'cash', 'none'], '关联方式')
    const holding = requireHolding(account, id)
    const changed = { ...holding, cash_link_mode, linked_asset_id: null }
    account.book.saveHolding(changed)
    updatePayers(account, holding, changed)
    return linkOf(account, changed)
  }),
]

function linkOf(account: Account, holding: Holding): AssetCashLink {
  const linked = account.book.holding(holding.linked_asset_id ?? '')
  const { link_mode, excluded_asset_ids } = cashSettings(account)
  return {
    mode: linked ? 'asset' : holding.cash_link_mode,
    linked_asset_name: account.book.nameOf(linked),
    global_active: cashAccounts(account).some((cash) => cash.enabled),
    global_link_mode: excluded_asset_ids.includes(holding.id) ? 'manual' : link_mode,
  }
}
