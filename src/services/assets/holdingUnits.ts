import type { Asset } from '@/api/assets'
import { readFigure } from '@/api/numbers'
import { formatTrimmedNumber, type Figure } from '@/utils/format'

/** The units of holdings, e.g. shares or grams. */

type Code = string | null | undefined

const assetUnits = {
  share: { key: 'share', per: '份', name: '份额', priceUnit: '元/份', quantityPlaceholder: '0.00' },
  gram: { key: 'gram', per: '克', name: '克数', priceUnit: '元/克', quantityPlaceholder: '0.0000' },
  coin: { key: 'coin', per: '枚', name: '数量', priceUnit: '元/枚', quantityPlaceholder: '0.0000' },
}
export type UnitKey = keyof typeof assetUnits

const assetUnitByType: Record<string, UnitKey> = {
  stock: 'share',
  fund: 'share',
  reits: 'share',
  bond_cb: 'share',
  gold: 'gram',
}

const quantityDecimalsByType: Record<string, number> = {
  stock: 4,
  fund: 2,
  etf: 2,
  reits: 2,
  bond: 2,
  bond_cb: 2,
  gold: 4,
  precious_metal: 4,
}

export function getQuantityDecimals(type: Code): number {
  return quantityDecimalsByType[type ?? ''] ?? 4
}

export function getUnitKey(type: Code): UnitKey {
  return assetUnitByType[type ?? ''] ?? 'share'
}

export function getAssetUnit(type: Code, unitKey?: Code) {
  return assetUnits[(unitKey || getUnitKey(type)) as UnitKey] ?? assetUnits.share
}

/** Undefined if unknown. The service may leave out a quantity of 0, but it says that the holding is sold out. */
export const heldQuantity = ({ quantity, is_cleared }: Pick<Asset, 'quantity' | 'is_cleared'>) =>
  readFigure(quantity) ?? (is_cleared ? 0 : undefined)

/** A quantity with its unit, e.g. "12.5 克". */
export const unitsText = (value: Figure, type: Code) =>
  `${formatQuantity(value, { type })} ${getAssetUnit(type).per}`

export function formatQuantity(value: Figure, { type }: { type?: string | null } = {}): string {
  return formatTrimmedNumber(value, type ? getQuantityDecimals(type) : 4)
}
