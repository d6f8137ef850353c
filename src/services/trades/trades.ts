import type { Asset } from '@/records/assets'
import type { CashSettings } from '@/records/cash'
import type { ExchangeRateQuote, TradingDayCheck } from '@/records/market'
import type {
  PendingTransaction,
  PendingTransactionPayload,
  SameDayCheck,
  SameDayDuplicate,
  TransactionCreated,
  TransactionPayload,
  TransactionPreviewResult,
} from '@/records/trades'
import { request, unwrapApiData } from '@/utils/request'

/** The calls behind every form that records a trade. */

const pathOf = (assetId: string) => `/assets/${encodeURIComponent(assetId)}`

/** The days of the newest published prices, newest first; none when they can't be had. */
export async function fetchRecentNavDates(assetId: string, count = 5): Promise<string[]> {
  try {
    const answer = await request<{ dates?: string[] }>({
      url: `${pathOf(assetId)}/recent-net-value-dates`,
      params: { count },
      hideErrorToast: true,
    })
    return Array.isArray(answer?.dates) ? answer.dates : []
  } catch (error) {
    console.error('获取最近净值日失败:', error)
    return []
  }
}

/** The price of a day in the asset's own currency; null when there is none. */
export async function fetchSnapshotPrice(assetId: string, date: string): Promise<number | null> {
  const answer = await request<{ has_price?: boolean; original_price?: number }>({
    url: `${pathOf(assetId)}/snapshot-price`,
    params: { date },
    hideErrorToast: true,
  })
  return answer?.has_price ? (answer.original_price ?? null) : null
}

export function checkTradingDay(date: string, market: string): Promise<TradingDayCheck> {
  return request({ url: '/utils/trading-day-check', params: { date, market }, hideErrorToast: true })
}

/** CNY for one unit of a currency; null when the service doesn't say. */
export async function fetchExchangeRate(currency: string): Promise<number | null> {
  if (currency === 'CNY') return 1
  const answer = await request<Partial<ExchangeRateQuote>>({
    url: `/exchange-rates/latest/${encodeURIComponent(currency)}/CNY`,
    hideErrorToast: true,
  })
  const rate = Number(answer?.rate)
  return rate > 0 ? rate : null
}

/** Near enough to show a worth in CNY when neither the service nor the holding knows a rate. */
const fallbackExchangeRates: Record<string, number> = {
  USD: 7.2,
  HKD: 0.92,
  EUR: 8,
  JPY: 0.043,
  GBP: 9.2,
  AUD: 4.6,
  MOP: 0.88,
  SGD: 5.4,
  CAD: 5.2,
  CHF: 8.1,
}

/** The service's rate, else the holding's own, else one that is near enough; null when there is none. */
export async function findExchangeRate(asset: Asset): Promise<number | null> {
  const currency = asset.original_currency || 'CNY'
  const quoted = await fetchExchangeRate(currency).catch(() => null)
  return quoted ?? (Number(asset.exchange_rate) || fallbackExchangeRates[currency] || null)
}

export async function findSameDayDuplicate(
  params: Record<string, string | number | undefined>,
): Promise<SameDayDuplicate | null> {
  const answer = await request({
    url: '/transactions/check-same-day',
    params,
    hideErrorToast: true,
  })
  return unwrapApiData<SameDayCheck>(answer, 'duplicate')?.duplicate ?? null
}

export function previewTransaction(payload: TransactionPayload): Promise<TransactionPreviewResult> {
  return request({
    url: '/transactions/preview',
    method: 'POST',
    data: payload,
    idempotent: true,
    errorDisplay: 'silent',
  })
}

/** Never repeated by itself; its caller tells of a failure. */
export function createTransaction(payload: TransactionPayload): Promise<TransactionCreated> {
  return request({ url: '/transactions/', method: 'POST', data: payload, errorDisplay: 'silent' })
}

export function createPendingTransaction(payload: PendingTransactionPayload): Promise<PendingTransaction> {
  return request({ url: '/pending-transactions/', method: 'POST', data: payload, retryCount: 0 })
}

export type DividendPreferenceChange = Partial<
  Pick<Asset, 'dividend_mode' | 'dividend_auto_record' | 'linked_asset_id'>
>

/** Its caller tells of a failure. */
export function updateDividendPreference(
  assetId: string,
  change: DividendPreferenceChange,
): Promise<unknown> {
  return request({
    url: `${pathOf(assetId)}/dividend-preference`,
    method: 'PUT',
    data: change,
    errorDisplay: 'silent',
  })
}

export async function fetchCashSettings(): Promise<Partial<CashSettings>> {
  const answer = await request<Partial<CashSettings> & { data?: Partial<CashSettings> }>({
    url: '/cash/settings',
    hideErrorToast: true,
  })
  return answer?.data ?? answer ?? {}
}

/** The user has answered the question about a balance below zero; nobody waits for this. */
export function markNegativePromptShown(): void {
  request({
    url: '/cash/mark-intro',
    method: 'POST',
    data: { field: 'negative_prompt_shown_at' },
    errorDisplay: 'silent',
  }).catch(() => {})
}
