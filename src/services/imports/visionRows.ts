import type { SystemAsset } from '@/api/catalogue'
import type { ConfirmedVisionHolding, ImportConfirmResult, VisionHolding } from '@/api/imports'
import { round } from '@/api/numbers'
import type { Tone } from '@/utils/tone'
import { resultRows } from './eAccount'

export type RowState = 'ready' | 'need_asset' | 'need_quantity' | 'need_amount'

const figures = [
  ...(['quantity', 'cost_price', 'market_value', 'nav', 'amount', 'derived_nav'] as const),
  ...(['holding_pnl', 'cumulative_pnl'] as const),
] as const
type Figures = Record<(typeof figures)[number], number | null>

/** A holding read from a picture, while the user checks it. */
export interface VisionImportItem extends Omit<VisionHolding, keyof Figures>, Figures {
  currency: string
  row_state: RowState
  /** The portfolio already contains the asset. */
  blocked: boolean
  selected: boolean
  /** The user wants to add the asset although it is `blocked`. */
  blockedConfirmed?: boolean
}

/** Parses a number with commas and spaces. */
function parseImportNumber(value: unknown): number | null {
  if (value === null || value === undefined) return null
  const text = typeof value === 'number' ? value : String(value).replace(/[,\s]/g, '')
  const number = text === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : null
}

const isPositive = (value: number | null): value is number => value !== null && value > 0

type Facts = Pick<VisionImportItem, 'system_asset_id' | 'quantity' | 'amount'>

export function getImportRowStatus({ system_asset_id: id, quantity, amount }: Facts): RowState {
  if (!id) return 'need_asset'
  if (!isPositive(quantity)) return 'need_quantity'
  return isPositive(amount) ? 'ready' : 'need_amount'
}

function getImportRowConfidence(row: VisionImportItem): 'high' | 'medium' | 'low' {
  if (!row.system_asset_id || !isPositive(row.quantity)) return 'low'
  return row.confidence === 'high' && !row.quantity_derived ? 'high' : 'medium'
}

export const isImportRowReady = ({ row_state, blocked }: VisionImportItem) =>
  row_state === 'ready' && !blocked

export function normalizeVisionItem(item: VisionHolding): VisionImportItem {
  const read = Object.fromEntries(figures.map((key) => [key, parseImportNumber(item[key])])) as Figures
  return {
    ...item,
    ...read,
    currency: (item.currency || 'CNY').toUpperCase(),
    nav_date: item.nav_date || null,
    quantity_derived: Boolean(item.quantity_derived),
    row_state: (item.row_state as RowState) || 'need_asset',
    reason: item.reason || 'none',
    system_asset_code: item.system_asset_code || null,
    blocked: false,
    selected: false,
  }
}

/** Marks the assets that the portfolio already contains, and deselects them unless the user has confirmed them. */
export const markDuplicateRows = (rows: VisionImportItem[], portfolioId: string): VisionImportItem[] =>
  rows.map((row) => {
    const blocked = Boolean(portfolioId) && row.duplicate_portfolio_id === portfolioId
    return { ...row, blocked, selected: row.selected && (!blocked || row.blockedConfirmed === true) }
  })

/**
 * Updates price and status of a row after a change. A missing market value is calculated with the price of the day
 * (see `fillByPrice`), never with the cost.
 */
export function recomputeVisionRow(row: VisionImportItem): VisionImportItem {
  const { quantity, market_value: amount } = row
  const nav = isPositive(quantity) && amount !== null ? round(amount / quantity, 4) : null
  const next = { ...row, amount, nav }
  const isWhole = isPositive(quantity) && isPositive(amount)
  const match_status = !row.system_asset_id ? 'unmatched' : isWhole ? 'matched' : 'incomplete'
  const row_state = getImportRowStatus(next)
  return { ...next, match_status, row_state, confidence: getImportRowConfidence(next) }
}

/** Converts the amounts of a row. `rate`: units of the new currency per unit of the old one. */
const converted = (row: VisionImportItem, rate: number) => {
  const at = (value: number | null, decimals: number) => value && round(value * rate, decimals)
  return {
    market_value: at(row.market_value, 2),
    amount: at(row.amount, 2),
    cost_price: at(row.cost_price, 4),
    holding_pnl: at(row.holding_pnl, 2),
    cumulative_pnl: at(row.cumulative_pnl, 2),
  }
}

export const currencyOf = (entry: SystemAsset, row: VisionImportItem) =>
  (entry.currency || row.currency).toUpperCase()

/**
 * Assigns another asset, and clears what depended on the former one. `heldIn`: the portfolio that already contains
 * the new asset.
 */
export function applyPickedAsset(
  row: VisionImportItem,
  entry: SystemAsset,
  rate = 1,
  heldIn: string | null = null,
): VisionImportItem {
  const next = {
    ...row,
    ...(rate !== 1 && converted(row, rate)),
    // These figures were calculated with the former asset's price.
    ...(row.derived_nav &&
      (row.quantity_derived ? { quantity: null } : { market_value: null, amount: null })),
    quantity_derived: false,
    derived_nav: null,
    nav_date: null,
    system_asset_id: entry.id,
    system_asset_name: entry.display_name || entry.name,
    code: entry.code,
    system_asset_code: entry.code,
    asset_type: entry.type,
    is_exchange_traded: Boolean(entry.is_exchange_traded),
    is_dual_form: Boolean(entry.is_dual_form),
    currency: currencyOf(entry, row),
    duplicate_portfolio_id: heldIn,
    duplicate_asset_id: null,
    blocked: Boolean(heldIn),
    duplicate_status: heldIn ? 'exists' : 'none',
    blockedConfirmed: undefined,
  }
  const match_status = isPositive(next.quantity) ? 'matched' : 'incomplete'
  const row_state = getImportRowStatus(next)
  return { ...next, match_status, row_state, selected: row.selected && !next.blocked }
}

/**
 * The figure that can be calculated with the price of the day: the value, or the quantity of a fund. Not the quantity
 * of an exchange-traded asset, as its price changes during the day.
 */
export function missingFigure(row: VisionImportItem): 'quantity' | 'market_value' | undefined {
  if (!row.system_asset_id) return undefined
  if (isPositive(row.quantity)) return isPositive(row.market_value) ? undefined : 'market_value'
  const isPricedOnce = row.asset_type === 'fund' && !row.is_exchange_traded
  return isPricedOnce && isPositive(row.market_value) ? 'quantity' : undefined
}

export function fillByPrice(row: VisionImportItem, price: number, date?: string | null): VisionImportItem {
  const missing = missingFigure(row)
  if (!missing || !(price > 0)) return row
  const priced = { ...row, derived_nav: price, nav_date: date || null }
  return missing === 'quantity'
    ? { ...priced, quantity: round(row.market_value! / price, 4), quantity_derived: true }
    : { ...priced, market_value: round(row.quantity! * price, 2) }
}

const bareName = (name: string) => name.replace(/\(.*?\)|（.*?）|\d{5,6}|[\s.…]/g, '')

/** The name in the picture as an alias; null if it is just the official name, shortened or with the code. */
function aliasOf(name: string, assetName: string): string | null {
  const read = bareName(name)
  const assetLetters = bareName(assetName)
  let matched = 0
  for (const sign of assetLetters) if (sign === read[matched]) matched++
  return matched < read.length && !read.includes(assetLetters) ? name : null
}

export const buildVisionConfirmItems = (
  rows: VisionImportItem[],
  portfolio_id: string,
): ConfirmedVisionHolding[] =>
  rows.map((row) => {
    const name = row.system_asset_name || row.name || ''
    return {
      row_index: row.row_index,
      selected: true,
      portfolio_id,
      duplicate_action: row.blockedConfirmed ? 'create' : 'skip',
      code: row.system_asset_code || row.code || '',
      name,
      alias: aliasOf(row.name || '', name),
      system_asset_id: row.system_asset_id,
      match_status: 'matched',
      is_money_fund: false,
      sales_org: '',
      trade_account: '',
      shares: row.quantity,
      nav: row.nav ?? 0,
      nav_date: row.nav_date ?? null,
      amount: row.amount ?? 0,
      currency: row.currency,
      duplicate_status: row.duplicate_status || 'none',
      duplicate_asset_id: row.duplicate_asset_id ?? null,
      cost_price: row.cost_price,
      holding_pnl: row.holding_pnl,
      cumulative_pnl: row.cumulative_pnl,
      asset_type: row.asset_type || null,
      is_exchange_traded: Boolean(row.is_exchange_traded),
    }
  })

export const buildVisionResultRows = (rows: VisionImportItem[], response: Partial<ImportConfirmResult>) =>
  resultRows(rows, response, (row) => ({
    code: row.system_asset_code || row.code || '',
    name: row.name || row.system_asset_name || '',
    quantity: row.quantity,
    amount: row.market_value,
    currency: row.currency,
  })).sort((one, other) => Number(one.success) - Number(other.success))

/** The badge of a row: the first status that applies. */
export function rowBadge(row: VisionImportItem): { text: string; tone?: Tone } {
  if (row.blocked) return { text: '组合已有' }
  if (row.row_state === 'ready')
    return row.quantity_derived ? { text: '推算', tone: 'warning' } : { text: '可导入', tone: 'success' }
  if (row.row_state === 'need_quantity') return { text: '缺份额', tone: 'warning' }
  if (row.row_state === 'need_amount') return { text: '缺金额', tone: 'warning' }
  return { text: '待选资产', tone: 'danger' }
}
