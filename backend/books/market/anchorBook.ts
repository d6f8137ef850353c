import type { EditableAnchorAsset, PriceAnchorMonitorItem } from '../../../src/api/market'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readNumber, readRecords, readText, type Body } from '../../input/body'
import { findInstrument } from '../../market/instruments'
import { newestPrice } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { StoredAnchor } from '../../schema/market'
import { groupBy } from '../groupBy'
import { pricedInstrument, requireHolding } from '../holding'
import { arrangedHoldings, requirePortfolio } from '../portfolios/portfolioRecord'
import { anchorRecord } from './anchors'

/** The editable fields of a target price. */
type Change = Partial<Pick<StoredAnchor, 'anchor_price' | 'remark' | 'notify_enabled'>>

export const requireAnchor = (account: Account, id: string) =>
  account.get('price_anchors', id) ?? fail(404, '价格锚点不存在或已删除')

export function readAnchor(body: Body): Change {
  const price = readNumber(body.anchor_price, '锚点价格')
  if (price !== undefined && price <= 0) fail(422, '锚点价格须大于 0')
  return {
    ...(price !== undefined && { anchor_price: price }),
    ...('remark' in body && { remark: readText(body.remark, '备注') }),
    ...('notify_enabled' in body && { notify_enabled: body.notify_enabled !== false }),
  }
}

const anchorsOf = (account: Account, holding: Holding) =>
  account.list('price_anchors').filter(({ asset_id }) => asset_id === holding.id)

/** A changed price, or `waitsAnew`, restarts monitoring. */
export function changeAnchor(account: Account, anchor: StoredAnchor, change: Change, waitsAnew = false) {
  const isMoved = (change.anchor_price ?? anchor.anchor_price) !== anchor.anchor_price
  const changed = {
    ...anchor,
    ...change,
    ...((isMoved || waitsAnew) && { armed_on: account.today }),
  }
  account.put('price_anchors', anchor.id, changed)
  return changed
}

/** Sets the buy or sell target price of a holding. `before` is the existing one, which is changed. */
export function setAnchor(
  account: Account,
  holding: Holding,
  side: unknown,
  change: Change,
  before: StoredAnchor | null = anchorsOf(account, holding).find(({ direction }) => direction === side) ??
    null,
): StoredAnchor {
  if (!pricedInstrument(holding)) fail(422, '自定义资产与货币基金不支持价格锚点')
  const direction = oneOf(side, ['buy', 'sell'], '方向')
  if (before) return changeAnchor(account, before, change)
  const { anchor_price } = change
  if (!anchor_price) fail(422, '请输入锚点价格')
  const anchor: StoredAnchor = {
    id: account.newId(),
    asset_id: holding.id,
    direction,
    armed_on: account.today,
    remark: '',
    notify_enabled: true,
    ...change,
    anchor_price,
  }
  account.put('price_anchors', anchor.id, anchor)
  return anchor
}

/** Changes several target prices of one portfolio. Null deletes a target price. */
export function setAnchors(account: Account, body: Body): void {
  const portfolio = requirePortfolio(account, body.portfolio_id)
  const anchorsByKey = new Map(
    account.list('price_anchors').map((anchor) => [`${anchor.direction} ${anchor.asset_id}`, anchor]),
  )
  for (const { asset_id, direction, ...item } of readRecords(body.items, '锚点')) {
    const holding = requireHolding(account, asset_id)
    if (holding.portfolio_id !== portfolio.id) fail(422, '资产不在所选的组合里')
    const key = `${String(direction)} ${holding.id}`
    const before = anchorsByKey.get(key) ?? null
    if (item.anchor_price === null) {
      if (before) account.remove('price_anchors', before.id)
      anchorsByKey.delete(key)
      continue
    }
    const notify_enabled = body[direction === 'buy' ? 'buy_notify_enabled' : 'sell_notify_enabled']
    const change = readAnchor({ ...item, notify_enabled })
    anchorsByKey.set(key, setAnchor(account, holding, direction, change, before))
  }
}

export const anchorRecords = (account: Account, holding: Holding) =>
  anchorsOf(account, holding).map((anchor) => anchorRecord(account, anchor))

/** The holdings of a portfolio that can have target prices, closed positions last. */
export function editableAnchors(account: Account, portfolioId: string): EditableAnchorAsset[] {
  const { id } = requirePortfolio(account, portfolioId)
  const isSoldOut = (holding: Holding) => Number(account.book.valuation(holding).cleared)
  const anchorsByAsset = groupBy(account.list('price_anchors'), ({ asset_id }) => asset_id)
  return arrangedHoldings(account)
    .filter((holding) => holding.portfolio_id === id)
    .sort((one, other) => isSoldOut(one) - isSoldOut(other))
    .flatMap((holding) => {
      const instrument = pricedInstrument(holding)
      if (!instrument) return []
      const quote = newestPrice(instrument, account.today)
      const anchors = (anchorsByAsset.get(holding.id) ?? []).map((anchor) => anchorRecord(account, anchor))
      return {
        asset_id: holding.id,
        asset_name: account.book.nameOf(holding),
        code: instrument.code,
        current_price: quote.price,
        price_date: quote.date,
        original_currency: instrument.currency,
        buy_anchor: anchors.find(({ direction }) => direction === 'buy') ?? null,
        sell_anchor: anchors.find(({ direction }) => direction === 'sell') ?? null,
      }
    })
}

/** How far the price is from its target, as a fraction; 0 if it was reached. */
function distance({ direction, anchor_price, current_price }: PriceAnchorMonitorItem): number {
  const away = Number(anchor_price) / Number(current_price) - 1
  return Math.max(0, direction === 'buy' ? -away : away)
}

/** All target prices: first those that were reached, latest first, then the others, nearest to the price first. */
export function watchedPrices(account: Account): PriceAnchorMonitorItem[] {
  return account
    .list('price_anchors')
    .map((anchor) => {
      const holding = requireHolding(account, anchor.asset_id)
      return {
        ...anchorRecord(account, anchor),
        asset_id: holding.id,
        asset_name: account.book.nameOf(holding),
        code: findInstrument(holding.system_asset_id)?.code ?? '',
        portfolio_id: holding.portfolio_id,
        portfolio_name: account.get('portfolios', holding.portfolio_id)?.name ?? '',
      }
    })
    .sort(
      (one, other) =>
        (other.triggered_at ?? '').localeCompare(one.triggered_at ?? '') || distance(one) - distance(other),
    )
}
