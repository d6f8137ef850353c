import { round } from '@/api/numbers'
import { readItem, writeItem } from '@/platform/storage'

/** Whether the user types the quantity or the amount of a purchase; the other one is calculated. */
const buyEntryModes = { SHARES: 'shares', AMOUNT: 'amount' } as const
export type BuyEntryMode = (typeof buyEntryModes)[keyof typeof buyEntryModes]

const key = 'record.buy_entry_mode'

export function getBuyEntryMode(): BuyEntryMode {
  try {
    return readItem(key) === buyEntryModes.AMOUNT ? buyEntryModes.AMOUNT : buyEntryModes.SHARES
  } catch {
    return buyEntryModes.SHARES
  }
}

export function setBuyEntryMode(mode: BuyEntryMode): void {
  if (!Object.values(buyEntryModes).includes(mode)) return
  try {
    writeItem(key, mode)
  } catch (error) {
    console.warn('录入口径记忆写入失败:', error)
  }
}

type Figure = number | string | null | undefined

const isAboveZero = (value: number) => Number.isFinite(value) && value > 0
const feeOf = (fee: Figure) => (Number.isFinite(Number(fee)) ? Number(fee) : 0)
const isBlank = (value: Figure) => value === undefined || value === null || String(value).trim() === ''

export function calcBuyAmount(trade: { quantity: Figure; price: Figure; fee?: Figure }): number | null {
  const quantity = Number(trade.quantity)
  const price = Number(trade.price)
  if (!isAboveZero(quantity) || !isAboveZero(price)) return null
  return round(quantity * price + feeOf(trade.fee), 2)
}

export function calcBuyQuantity(trade: {
  amount: Figure
  price: Figure
  fee?: Figure
}): { net: number; quantity: number } | null {
  const amount = Number(trade.amount)
  const price = Number(trade.price)
  const net = amount - feeOf(trade.fee)
  if (!isAboveZero(amount) || !isAboveZero(price) || net <= 0) return null
  return { net, quantity: round(net / price, 4) }
}

export function calcFeeRatePercent({ fee, net }: { fee: Figure; net: Figure }): number | null {
  if (isBlank(fee) || isBlank(net)) return null
  const charged = Number(fee)
  const base = Number(net)
  if (!Number.isFinite(charged) || charged < 0 || !isAboveZero(base)) return null
  const rate = round((charged / base) * 100, 4)
  return rate > 100 ? null : rate
}

/** Rounds a non-negative number to 2 decimals; returns anything else unchanged. */
export function roundRate2<T>(value: T): T | number {
  const rate = Number(value)
  return Number.isFinite(rate) && rate >= 0 && !isBlank(value as Figure) ? round(rate, 2) : value
}
