import type { VisionHolding, VisionParseResult } from '../../../src/records/imports'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import type { Body } from '../../body'
import { fail, Refusal } from '../../context'
import { instruments, type Instrument } from '../../market/instruments'
import { latestQuote } from '../../market/prices'
import { beginImport } from './importRecords'

/** Nothing can be read from a picture as small as this. */
const smallestPicture = 3000

/** This backend reads no pictures: it answers with holdings as a broker's list would show them. */
export function readHoldingPictures(account: Account, body: Body): VisionParseResult {
  const keys = Array.isArray(body.image_keys) ? body.image_keys : []
  const pictures = keys.map(
    (key) => account.get('uploads', key)?.content ?? fail(422, '图片已失效，请重新选择'),
  )
  if (!pictures.length) fail(422, '请先选择图片')
  if (pictures.every(({ length }) => length < smallestPicture)) {
    const headers = { 'x-vision-reject': 'not_holdings' }
    throw new Refusal(422, '图片里没有找到持仓，请换一张持仓列表截图', undefined, headers)
  }
  const items = sampleHoldings(account).map((item) => ({ ...item, ...heldAlready(account, item, body) }))
  const file_name = `截图导入（${keys.length} 张）`
  const { id } = beginImport(account, { source: 'vision_screenshot', file_name, total_count: items.length })
  const having = (status: string) => items.filter(({ match_status }) => match_status === status).length
  return {
    import_record_id: id,
    vision_log_id: id,
    summary: {
      ...{ matched: having('matched'), unmatched: having('unmatched'), incomplete: having('incomplete') },
      ...{ attempts: 1, used_model: '', duration_ms: 0, degraded_to_free_model: false },
    },
    items,
  }
}

const find = (test: (one: Instrument) => boolean) => instruments.find(test)!

/** Read well, read without units, read without a worth, and not recognised. */
function sampleHoldings({ today }: Account): VisionHolding[] {
  const read = (row_index: number, one: Instrument, more: Partial<VisionHolding>): VisionHolding => ({
    ...{ row_index, name: one.name, code: one.code, reason: 'none', system_asset_id: one.id },
    ...{ system_asset_name: one.displayName ?? one.name, system_asset_code: one.code, asset_type: one.type },
    ...{ is_exchange_traded: one.exchangeTraded, is_dual_form: one.dualForm, currency: one.currency },
    ...{ match_status: 'matched', row_state: 'ready', confidence: 'high' },
    ...more,
  })
  const worth = (one: Instrument, quantity: number) => round(latestQuote(one, today).price * quantity, 2)
  const share = find(({ type }) => type === 'stock')
  const fund = find(({ type, exchangeTraded, dualForm }) => type === 'fund' && !exchangeTraded && !dualForm)
  const etf = find(({ exchangeTraded, dualForm }) => exchangeTraded && dualForm)
  const abroad = find(({ currency }) => currency === 'HKD')
  const nav = latestQuote(fund, today)
  return [
    read(1, share, {
      ...{ quantity: 200, market_value: worth(share, 200), amount: worth(share, 200) },
      ...{ cost_price: round(latestQuote(share, today).price * 0.92, 3), holding_pnl: worth(share, 16) },
    }),
    read(2, fund, {
      ...{ quantity: round(5000 / nav.price, 4), market_value: 5000, amount: 5000 },
      ...{ quantity_derived: true, derived_nav: nav.price, nav_date: nav.date, confidence: 'medium' },
    }),
    read(3, etf, { quantity: 1000, market_value: worth(etf, 1000), amount: worth(etf, 1000) }),
    read(4, abroad, { quantity: 100, match_status: 'incomplete', row_state: 'need_amount' }),
    {
      ...{ row_index: 5, name: fund.name.slice(0, 4), code: null, reason: 'name_ambiguous', currency: 'CNY' },
      ...{
        quantity: null,
        market_value: 3000,
        amount: 3000,
        match_status: 'unmatched',
        row_state: 'need_asset',
      },
      confidence: 'low',
    },
  ]
}

function heldAlready(account: Account, { system_asset_id: id }: VisionHolding, { portfolio_id }: Body) {
  const same = account.book.holdings().filter((one) => id && one.system_asset_id === id)
  const held = same.find((one) => one.portfolio_id === portfolio_id) ?? same[0]
  return {
    duplicate_status: held ? 'exists' : 'none',
    duplicate_asset_id: held?.id ?? null,
    duplicate_portfolio_id: held?.portfolio_id ?? null,
  }
}
