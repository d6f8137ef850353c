import { getDividendBrief } from '@/api/dividends'
import { showActionSheet } from '@/platform/dialogs'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { settledAmount } from '@/services/dividends/dividendEvents'
import { likelyDividend } from '@/services/dividends/likelyDividend'
import { amountOf, type RecordForm } from '@/services/trades/recordForm'
import { call } from '@/utils/call'
import { formatMoney } from '@/utils/format'

/**
 * A typed dividend may be the same as a known one. Links it to an unrecorded one, and asks the user about a recorded
 * one. Returns the form to continue with; undefined if the dividend is already recorded or the user cancels.
 */
export async function askWhichDividend(
  draft: RecordForm,
  mask: (money: string) => string,
): Promise<RecordForm | undefined> {
  if (draft.type !== 'dividend' || draft.dividendId) return draft
  // Continue if the request fails: the backend detects duplicates, too.
  const brief = await call(getDividendBrief, {}, { errorDisplay: 'silent' }).catch(() => undefined)
  const typed = { asset_id: draft.asset.id, date: draft.date, amount: amountOf(draft) }
  const likely = brief && likelyDividend([...brief.unrecorded, ...brief.upcoming, ...brief.recent], typed)
  if (!likely) return draft
  const { ex_date, share } = likely
  if (!share.has_recorded) return { ...draft, dividendId: share.dividend_id }
  const money = mask(formatMoney(settledAmount(share), getAssetDisplayCurrency(draft.asset)))
  const choice = await showActionSheet(
    ['就是那一笔，不再记录', '是另一笔分红'],
    `${ex_date} 有一笔 ${money} 的分红已经记过账`,
  )
  return choice === 1 ? { ...draft, dividendId: 'own' } : undefined
}
