import { Hono } from 'hono'
import type { AssetCashLink, CashEntry, CashSettings } from '../../src/records/cash'
import { oneOf } from '../body'
import { shownName } from '../books/assetRecord'
import { bookOf } from '../books/book'
import { cashAccounts, cashSettings, ensureCashAccount } from '../books/cash'
import { mainCurrency } from '../books/display'
import type { Holding } from '../books/holding'
import { requireHolding } from '../books/recording'
import { readBody, userId, type Context } from '../context'

export function cash(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()

  const saveSettings = (owner: string, changes: Partial<CashSettings>) => {
    const settings = { ...cashSettings(context, owner), ...changes }
    store.put('cash_settings', owner, 'settings', settings)
    return settings
  }

  routes.get('/cash/settings', (call) => call.json(cashSettings(context, userId(call))))

  routes.put('/cash/settings', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const changes: Partial<CashSettings> = {}
    if ('include_in_total' in body) changes.include_in_total = body.include_in_total === true
    if ('link_mode' in body) changes.link_mode = oneOf(body.link_mode, ['auto', 'manual'], '关联方式')
    if (Array.isArray(body.excluded_asset_ids))
      changes.excluded_asset_ids = body.excluded_asset_ids.map(String)
    return call.json(saveSettings(owner, changes))
  })

  routes.post('/cash/mark-intro', async (call) => {
    const owner = userId(call)
    const field = oneOf((await readBody(call)).field, ['negative_prompt_shown_at'], '字段')
    return call.json(saveSettings(owner, { [field]: clock.now().toISOString() }))
  })

  routes.get('/cash/accounts', (call) => {
    const owner = userId(call)
    const { ensure, include_disabled, currency } = call.req.query()
    if (ensure === 'true') ensureCashAccount(context, owner, currency || 'CNY')
    const accounts = cashAccounts(context, owner).filter(
      (account) =>
        (include_disabled !== 'false' || account.enabled) && (!currency || account.currency === currency),
    )
    return call.json(accounts)
  })

  routes.get('/cash/summary', (call) => {
    const owner = userId(call)
    return call.json({
      display_currency: mainCurrency(context, owner),
      accounts: cashAccounts(context, owner),
    })
  })

  routes.get('/cash/entries/by-transactions', (call) => {
    const ids = new Set((call.req.query('ids') ?? '').split(',').slice(0, 100))
    const entries = store.list<CashEntry>('cash_entries', userId(call))
    return call.json(entries.filter((entry) => ids.has(entry.transaction_id ?? '')))
  })

  routes.get('/cash/entries/by-transaction/:id', (call) => {
    const entries = store.list<CashEntry>('cash_entries', userId(call))
    return call.json(entries.find((entry) => entry.transaction_id === call.req.param('id')) ?? null)
  })

  const linkOf = (owner: string, holding: Holding): AssetCashLink => {
    const settings = cashSettings(context, owner)
    const linked = bookOf(context, owner).holding(holding.linked_asset_id ?? '')
    return {
      mode: linked ? 'asset' : holding.cash_link_mode,
      linked_asset_name: shownName(linked) ?? '',
      global_active: cashAccounts(context, owner).some((account) => account.enabled),
      global_link_mode: settings.link_mode,
    }
  }

  routes.get('/cash/assets/:id/link', (call) => {
    const owner = userId(call)
    return call.json(linkOf(owner, requireHolding(bookOf(context, owner), call.req.param('id'))))
  })

  routes.put('/cash/assets/:id/link', async (call) => {
    const owner = userId(call)
    const mode = oneOf((await readBody(call)).mode, ['inherit', 'cash', 'none'], '关联方式')
    const book = bookOf(context, owner)
    const holding = requireHolding(book, call.req.param('id'))
    const changed = { ...holding, cash_link_mode: mode, linked_asset_id: null }
    book.change((writer) => writer.saveHolding(changed))
    return call.json(linkOf(owner, changed))
  })

  return routes
}
