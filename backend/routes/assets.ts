import {
  alignAsset,
  createAsset,
  deleteAsset,
  getAsset,
  getAssets,
  getAssetTags,
  getInterestDetail,
  getMoveTargets,
  getPrincipalChanges,
  moveAsset,
  refreshAssetPrice,
  reorderAssets,
  setAssetTags,
  setDividendPreference,
  setDividendPreferences,
  setSubscriptionFeeRate,
  updateAsset,
  updateManualProfit,
  type Asset,
} from '../../src/api/assets'
import { newestFirst } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { Account } from '../accounts/account'
import { alignHolding } from '../books/assets/alignment'
import { assetRecord, recordSources } from '../books/assets/assetRecord'
import { createHolding, readCustomFields, readName } from '../books/assets/creation'
import { saveManualProfits } from '../books/assets/manualProfits'
import { removeHoldings } from '../books/assets/removal'
import { settlementCurrency } from '../books/display'
import { automaticBooking } from '../books/dividends/automaticBooking'
import { isOpeningBaseline } from '../books/entryEffects'
import { requireHolding } from '../books/holding'
import { interestDays, interestDetail } from '../books/interest'
import { replayValue } from '../books/ledger'
import { updatePayers } from '../books/plans/plans'
import { arrangedHoldings, listPortfolios, requirePortfolio } from '../books/portfolios/portfolioRecord'
import { hasMarket } from '../books/profitDay'
import { readTagData } from '../books/tags/tags'
import { readPayer } from '../books/trades/payer'
import { renameCounterparts } from '../books/trades/recording'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readNumber, readOrder, readText, type Body } from '../input/body'
import { findInstrument } from '../market/instruments'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'

const record = (account: Account, holding: Holding): Asset =>
  assetRecord(holding, account.book.valuation(holding), recordSources(account))

function change(account: Account, id: string, read: (holding: Holding) => Partial<Holding>): Holding {
  const holding = requireHolding(account, id)
  const changed = { ...holding, ...read(holding) }
  account.book.saveHolding(changed)
  updatePayers(account, holding, changed)
  if (account.book.nameOf(changed) !== account.book.nameOf(holding)) renameCounterparts(account, changed)
  return changed
}

export const assets = [
  serve(getAssets, ({ account, portfolio_id }) => {
    const { book } = account
    const sources = recordSources(account)
    return arrangedHoldings(account)
      .filter((holding) => !portfolio_id || holding.portfolio_id === portfolio_id)
      .map((holding) => assetRecord(holding, book.valuation(holding), sources))
  }),
  serve(createAsset, ({ account, body }) => record(account, createHolding(account, body))),
  serve(reorderAssets, ({ account, body }) => {
    const order = readOrder(body.orders)
    for (const { id } of account.book.holdings()) {
      if (order.has(id)) change(account, id, () => ({ sort_order: order.get(id) }))
    }
  }),
  serve(getAsset, ({ account, id }) => record(account, requireHolding(account, id))),
  serve(updateAsset, ({ account, id, body }) =>
    record(
      account,
      change(account, id, (holding) => readChanges(account, holding, body)),
    ),
  ),
  serve(updateManualProfit, ({ account, id, body }) =>
    record(
      account,
      change(account, id, (holding) =>
        holding.system_asset_id
          ? fail(422, '只有自定义资产可以手动维护收益')
          : saveManualProfits(account, id, body),
      ),
    ),
  ),
  serve(deleteAsset, ({ account, id }) => removeHoldings(account, [requireHolding(account, id)])),

  serve(refreshAssetPrice, ({ account, id }) => {
    const holding = requireHolding(account, id)
    if (!holding.system_asset_id) return { success: false, error: '自定义资产没有行情价格' }
    // Refreshing replaces a price that the user typed by the market's. Users' own funds have no market price.
    const before = account.book.valuation(holding).quote?.price
    for (const entry of hasMarket(holding) ? account.book.entries(id) : []) {
      if (entry.has_typed_price) account.book.saveEntry({ ...entry, has_typed_price: false })
    }
    const fresh = record(account, holding)
    const updated = fresh.original_price !== before
    const { price, original_price, price_date, amount, original_amount, yield_per_10k, yield_7d } = fresh
    return {
      success: true,
      updated,
      message: updated ? '' : '价格无变化',
      price,
      original_price,
      price_date,
      amount,
      original_amount,
      yield_per_10k,
      yield_7d,
    }
  }),

  serve(getAssetTags, ({ account, id }) =>
    requireHolding(account, id).tags.map(({ tagValueId }) => tagValueId),
  ),
  serve(setAssetTags, ({ account, id, body }) => {
    const chosen = readTagData(account, body.tagData)
    change(account, id, () => ({ tags: chosen }))
  }),

  serve(setSubscriptionFeeRate, ({ account, id, body }) => {
    const rate = readNumber(body.rate, '申购费率') ?? null
    if (rate !== null && (rate < 0 || rate > 100)) fail(422, '请输入 0~100 的费率')
    change(account, id, () => ({ subscription_fee_rate: rate }))
  }),
  serve(setDividendPreference, ({ account, id, body }) => {
    const changed = change(account, id, (holding) => readDividendPreference(account, holding, body))
    return {
      dividend_mode: changed.dividend_mode,
      dividend_auto_record: changed.dividend_auto_record,
      linked_asset_id: changed.linked_asset_id,
      linked_asset_name: account.book.nameOf(account.book.holding(changed.linked_asset_id ?? '')),
    }
  }),

  serve(setDividendPreferences, ({ account, body }) => {
    const scope = oneOf(body.scope, ['account', 'portfolio'], '范围')
    const portfolio = scope === 'portfolio' ? requirePortfolio(account, body.portfolio_id).id : undefined
    const dividend_mode = oneOf(body.dividend_mode, ['cash', 'reinvest'], '分红方式')
    const overwrites = oneOf(body.mode, ['only_unset', 'overwrite'], '覆盖范围') === 'overwrite'
    for (const holding of account.book.holdings()) {
      if (!holding.system_asset_id || (portfolio && holding.portfolio_id !== portfolio)) continue
      const records = body.dividend_auto_record === true || holding.dividend_auto_record
      change(account, holding.id, () => ({
        dividend_mode: (!overwrites && holding.dividend_mode) || dividend_mode,
        ...automaticBooking(account, holding, records),
      }))
    }
  }),

  serve(getPrincipalChanges, ({ account, id }) => {
    const holding = requireHolding(account, id)
    const { changes } = replayValue(holding.system_asset_id ? [] : account.book.entries(id))
    const kinds: Record<string, string> = { buy: 'deposit', sell: 'withdraw', initial: 'deposit' }
    // A deposit may have been opened long before it was added. A later start is that of a renewed term.
    const start = holding.custom_start_date
    const dateOf = (entry: Entry) =>
      isOpeningBaseline(entry) && start && start < entry.date ? start : entry.date
    const items = changes
      .toReversed()
      .map(({ entry, amount }) => ({
        id: entry.id,
        change_date: dateOf(entry),
        change_type: kinds[entry.type] ?? 'adjust',
        amount: round(amount, 2),
      }))
      .sort(newestFirst(({ change_date }) => change_date))
    const principal = holding.system_asset_id ? 0 : account.book.valuation(holding).value.own
    return { total: items.length, current_principal: principal, items }
  }),
  serve(getInterestDetail, ({ account, id }) =>
    interestDetail(interestDays(requireHolding(account, id), account.book.entries(id), account.today)),
  ),

  serve(alignAsset, ({ account, id, body }) => alignHolding(account, requireHolding(account, id), body)),
  serve(getMoveTargets, ({ account, id: assetId }) => {
    const holding = requireHolding(account, assetId)
    return listPortfolios(account).map(({ id, name }) => {
      const here = id === holding.portfolio_id
      return { id, name, enabled: !here, reason: here ? '资产已在该组合中' : '' }
    })
  }),
  serve(moveAsset, ({ account, id, body }) => {
    change(account, id, () => ({
      portfolio_id: requirePortfolio(account, readText(body.target_portfolio_id, '目标组合')).id,
      sort_order: null,
    }))
  }),
]

/** For custom assets, all fields of the form; for listed holdings, the few editable fields. */
function readChanges(account: Account, holding: Holding, body: Body): Partial<Holding> {
  const fields: Partial<Holding> = {}
  if ('alias' in body) fields.alias = readText(body.alias, '别名', 30).trim()
  if ('portfolio_id' in body) fields.portfolio_id = requirePortfolio(account, body.portfolio_id).id
  if (!holding.system_asset_id) {
    if ('name' in body) fields.name = readName(body.name)
    return { ...fields, ...readCustomFields(account, holding.id, body) }
  }
  for (const key of ['custom_asset_category', 'custom_invest_market', 'custom_risk_level'] as const) {
    if (key in body) fields[key] = readText(body[key], '资产属性', 20)
  }
  if ('is_hk_connect' in body) {
    const possible = findInstrument(holding.system_asset_id)?.hkConnect
    if (body.is_hk_connect === true && !possible) fail(422, '该资产不是港股通标的')
    fields.is_hk_connect = body.is_hk_connect === true
    // Hong Kong Connect changes the currency in which the holding is paid. A linked asset in another currency can't
    // pay for it.
    const linked = account.book.holding(holding.linked_asset_id ?? '')
    if (linked && settlementCurrency(linked) !== settlementCurrency({ ...holding, ...fields }))
      fields.linked_asset_id = null
  }
  for (const key of ['enable_cost_pnl', 'enable_cumulative_pnl', 'xirr_enabled'] as const) {
    if (key in body) fields[key] = body[key] === true
  }
  return fields
}

function readDividendPreference(account: Account, holding: Holding, body: Body): Partial<Holding> {
  const fields: Partial<Holding> = {}
  if ('linked_asset_id' in body) fields.linked_asset_id = readPayer(account, holding, body.linked_asset_id)
  if ('dividend_mode' in body) {
    const mode = body.dividend_mode
    if (mode !== null && mode !== 'cash' && mode !== 'reinvest') fail(422, '分红方式无效')
    fields.dividend_mode = mode
    if (mode === null) Object.assign(fields, automaticBooking(account, holding, false))
  }
  if (body.dividend_auto_record === true && !(fields.dividend_mode ?? holding.dividend_mode)) {
    fail(422, '请先设置分红方式')
  }
  if ('dividend_auto_record' in body) {
    Object.assign(fields, automaticBooking(account, holding, body.dividend_auto_record === true))
  }
  return fields
}
