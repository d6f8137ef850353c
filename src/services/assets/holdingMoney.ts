type Code = string | null | undefined
type Maybe<T> = T | null | undefined

/** The members that tell in which currency a holding or a trade is counted. */
export interface Valued {
  original_currency?: Code
  originalCurrency?: Code
  is_hk_connect?: boolean | null
  isHkConnect?: boolean | null
  settlement_currency?: Code
  amount?: number | string | null
  original_amount?: number | string | null
}

export function getOriginalCurrency(record: Maybe<Valued>): string {
  return (record?.original_currency || record?.originalCurrency || '').trim().toUpperCase() || 'CNY'
}

const isHkConnect = (record: Maybe<Valued>) => Boolean(record?.is_hk_connect || record?.isHkConnect)

/** The currency in which a holding's own amounts are shown. */
export function getAssetDisplayCurrency(record: Maybe<Valued>): string {
  return isHkConnect(record) ? 'CNY' : getOriginalCurrency(record)
}

export function isCnySettled(record: Maybe<Valued>): boolean {
  return (
    record?.settlement_currency === 'CNY' || record?.is_hk_connect === true || record?.isHkConnect === true
  )
}

export function getSettlementCurrency(record: Maybe<Valued>): string {
  return isCnySettled(record) ? 'CNY' : getOriginalCurrency(record)
}

export function getSettlementAmount(record: Maybe<Valued>): number | string {
  if (!record) return 0
  if (isCnySettled(record)) return record.amount ?? record.original_amount ?? 0
  return record.original_amount || record.amount || 0
}

type Figure = number | string | null | undefined

/** An amount with the currency that it is in: a figure in CNY never stands behind a foreign symbol. */
export function pickMoney(
  record: Maybe<Valued>,
  own: Figure,
  cny: Figure,
): { amount: Figure; currency: string } {
  const currency = getOriginalCurrency(record)
  const isPresent = (figure: Figure) => figure !== null && figure !== undefined
  const prefersOwn = isHkConnect(record) ? !isPresent(cny) : currency !== 'CNY' && isPresent(own)
  return prefersOwn ? { amount: own, currency } : { amount: cny, currency: 'CNY' }
}

export function pickCurrencyAmount(record: Maybe<Valued>, own: Figure, cny: Figure): Figure {
  return pickMoney(record, own, cny).amount
}
