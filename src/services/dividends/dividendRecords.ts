import type { DividendRecord } from '@/api/dividends'
import { formatQuantity } from '@/services/assets/holdingUnits'
import { formatMoney } from '@/utils/format'
import { perUnitText } from './dividendEvents'

export const recordBadges: Record<string, string> = { manual: '已补录', system: '系统' }

export interface RecordTexts {
  perUnit: string
  quantity: string
  amount: string
  /** The amount is what was received, not what was due. */
  isReceived: boolean
}

/** The texts of a dividend in its holding's list: the amount received if known, otherwise the amount due. */
export function recordTexts(record: DividendRecord): RecordTexts {
  const {
    currency,
    cash_div_tax,
    quantity,
    asset_type: type,
    amount,
    actual_amount,
    actual_currency,
  } = record
  const isReceived = typeof actual_amount === 'number'
  return {
    perUnit: `每份 ${perUnitText(cash_div_tax || null, currency || 'CNY')}`,
    quantity: quantity ? formatQuantity(quantity, { type }) : '--',
    amount: isReceived
      ? formatMoney(actual_amount, actual_currency || currency)
      : formatMoney(amount ?? 0, currency),
    isReceived,
  }
}
