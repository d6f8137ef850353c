import { currencySymbols, type Currency } from '@/api/market'

export const currencyNames: Record<Currency, string> = {
  CNY: '人民币',
  USD: '美元',
  HKD: '港币',
  EUR: '欧元',
  JPY: '日元',
  GBP: '英镑',
  AUD: '澳元',
  CAD: '加元',
  SGD: '新加坡元',
  CHF: '瑞士法郎',
  MOP: '澳门元',
}

export const supportedCurrencies = Object.keys(currencySymbols) as Currency[]
export const currencyOptions = supportedCurrencies.map((value) => ({
  value,
  label: `${currencyNames[value]} (${currencySymbols[value]})`,
}))

type Code = string | null | undefined

export function getCurrencySymbol(code?: Code): string {
  const normal = (code || 'CNY').trim().toUpperCase()
  return currencySymbols[normal as Currency] ?? normal
}

export function getCurrencyName(code?: Code): string {
  const normal = (code ?? '').trim().toUpperCase() || 'CNY'
  return currencyNames[normal as Currency] ?? normal
}

/** The range that contains an amount. Telemetry never gets the amount itself. */
export function getAmountBucket(amount: unknown): string {
  const size = Math.abs(Number(amount)) || 0
  if (size === 0) return '0'
  if (size < 100) return '<100'
  if (size < 1000) return '100-1k'
  if (size < 10_000) return '1k-10k'
  return size < 100_000 ? '10k-100k' : '>=100k'
}
