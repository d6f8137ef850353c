import {
  getCashAccounts,
  getCashEntries,
  getCashEntry,
  getCashLink,
  getCashSettings,
  getCashSummary,
  markCashIntro,
  setCashLink,
  updateCashSettings,
  type AssetCashLink,
  type CashSettings,
} from '../../src/records/cash'
import type { Account } from '../account'
import { oneOf } from '../body'
import { cashAccounts, cashSettings, ensureCashAccount } from '../books/cash/cash'
import { mainCurrency } from '../books/display'
import { requireHolding, shownName, type Holding } from '../books/holding'
import { serve } from '../serve'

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
    return cashAccounts(account).filter(
      (cash) => (include_disabled !== 'false' || cash.enabled) && (!currency || cash.currency === currency),
    )
  }),
  serve(getCashSummary, ({ account }) => ({
    display_currency: mainCurrency(account),
    accounts: cashAccounts(account),
  })),
  serve(getCashEntries, ({ account, ids = '' }) => {
    const wanted = new Set(ids.split(',').slice(0, 100))
    return [...wanted].flatMap((id) => account.book.cash.entriesOf(id))
  }),
  serve(getCashEntry, ({ account, id }) => account.book.cash.entriesOf(id)[0] ?? null),

  serve(getCashLink, ({ account, id }) => linkOf(account, requireHolding(account, id))),
  serve(setCashLink, ({ account, id, body }) => {
    const cash_link_mode = oneOf(body.mode, ['inherit', 'cash', 'none'], '关联方式')
    const changed = { ...requireHolding(account, id), cash_link_mode, linked_asset_id: null }
    account.book.saveHolding(changed)
    return linkOf(account, changed)
  }),
]

function linkOf(account: Account, holding: Holding): AssetCashLink {
  const linked = account.book.holding(holding.linked_asset_id ?? '')
  return {
    mode: linked ? 'asset' : holding.cash_link_mode,
    linked_asset_name: shownName(linked) ?? '',
    global_active: cashAccounts(account).some((cash) => cash.enabled),
    global_link_mode: cashSettings(account).link_mode,
  }
}
