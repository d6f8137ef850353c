/*
 * Takes a filled form through its checks, the preview and the write. While the user types, a
 * delayed look-up shows in inlineDuplicate whether the books may already hold the trade; it
 * informs and blocks nothing. openPreview validates the form, loads a missing rate and fetches the
 * preview. submit asks the guards in mayWrite, creates the transaction and, once that has worked,
 * announces it and leaves. isSubmitting stays raised after success, so a second press can't write
 * again.
 */
import { computed, onScopeDispose, readonly, ref, shallowRef, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { showToast } from '@/platform/dialogs'
import { emitEvent } from '@/platform/events'
import { redirectTo } from '@/platform/pages'
import type { SameDayDuplicate, TransactionPreviewResult } from '@/records/trades'
import {
  canPreview,
  contractNoteGap,
  findMalformedField,
  holdingOf,
  isHkConnect,
  movedMoney,
  oversold,
  sameDayParams,
  toPayload,
  type RecordForm,
} from '@/services/trades/recordForm'
import { createTransaction, findSameDayDuplicate, previewTransaction } from '@/services/trades/trades'
import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { formatMoney, formatTrimmedNumber } from '@/utils/format'
import { serverReason } from '@/utils/toast'
import { removeSwrCache } from '@/utils/swrCache'
import { tell, tellFormatProblem, tellSubmitFailure } from '@/components/trades/record-form/messages'
import { useDuplicateCheck } from '@/components/trades/record-form/useDuplicateCheck'

/**
 * Milliseconds without a relevant change before the inline look-up runs.
 */
const inlineDelay = 300

/** Checks, preview and write: one press makes at most one transaction. */
export function useRecordSubmission(form: RecordForm, confirmNegativeBalance: () => Promise<boolean>) {
  const previewLoading = ref(false)
  const previewVisible = ref(false)
  const previewData = shallowRef<TransactionPreviewResult>({})
  /** Taken from the press until the page is gone, or until the write has failed. */
  const isSubmitting = ref(false)
  const leaveLater = useLeaveLater()

  // The books may hold the same trade already

  const inlineDuplicate = shallowRef<SameDayDuplicate | null>(null)
  const inlineDuplicateChecking = ref(false)
  const inline = useLatest()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function checkInline() {
    if (!form.asset.id || !form.date) return
    if (movedMoney(form) <= 0) {
      // Forgetting the open question as well keeps a late answer from bringing back a notice for
      // an amount that is gone.
      inline.forget()
      inlineDuplicate.value = null
      inlineDuplicateChecking.value = false
      return
    }
    inlineDuplicateChecking.value = true
    try {
      const duplicate = await inline.ask(() => findSameDayDuplicate(sameDayParams(form, form.date)))
      // The newer look-up owns the checking flag, so an overtaken one returns without lowering it.
      if (duplicate === stale) return
      inlineDuplicate.value = duplicate
    } catch (error) {
      console.error('行内判重失败', error)
    }
    inlineDuplicateChecking.value = false
  }

  // Serialised so that the watcher compares contents: an edit that leaves these parameters as they
  // were starts no look-up.
  const compared = computed(() => (form.asset.id ? JSON.stringify(sameDayParams(form, form.date)) : ''))
  watch(compared, () => {
    // Each change restarts the wait: with changes at 0 and 200 ms, the look-up runs once, at about
    // 500 ms.
    clearTimeout(timer)
    timer = setTimeout(checkInline, inlineDelay)
  })
  onScopeDispose(() => clearTimeout(timer))

  const duplicates = useDuplicateCheck()

  // Preview

  /** Tells what has to be put right first; false when something has. */
  async function isReady(): Promise<boolean> {
    if (!canPreview(form)) {
      showToast({ title: '请先填写必填项' })
      return false
    }
    const malformed = findMalformedField(form)
    if (malformed) {
      await tellFormatProblem(malformed)
      return false
    }
    const excess = oversold(form)
    if (excess > 0) {
      const held = formatTrimmedNumber(holdingOf(form))
      await tell(
        '卖出份额超出持有',
        `当前持有 ${held} 份，本次卖出 ${form.quantity} 份，超出 ${formatTrimmedNumber(excess)} 份。若您要全部卖出，请填写 ${held} 份。`,
      )
      return false
    }
    const gap = contractNoteGap(form)
    // A gap of either sign stops the preview; the message gives its size without the sign.
    if (gap) {
      await tell(
        '三项金额对不上',
        `成交金额、费用和${form.type === 'buy' ? '实际支出' : '实际到手'}相差 ${formatMoney(Math.abs(gap))}，请对照交割单核对后再预览。`,
        '去修改',
      )
      return false
    }
    return true
  }

  async function openPreview(loadRate: () => Promise<void>) {
    if (previewLoading.value || isSubmitting.value) return
    // isReady may wait for a dialog, and another press could have started a preview meanwhile,
    // hence the second look at the flag.
    if (!(await isReady()) || previewLoading.value) return
    previewLoading.value = true
    try {
      // Through Hong Kong Connect a trade brings its own rate.
      const needsRate = !isHkConnect(form) || form.type === 'dividend'
      // A dividend needs the rate even through Hong Kong Connect. If loadRate leaves it null, the
      // next test stops before the service is asked for a preview.
      if (needsRate && form.exchangeRate === null) await loadRate()
      if (needsRate && form.exchangeRate === null) {
        showToast({ title: '暂时查不到汇率，请稍后重试' })
        return
      }
      previewData.value = await previewTransaction(toPayload(form))
      previewVisible.value = true
    } catch (error) {
      console.error('预览失败:', error)
      showToast({ title: serverReason(error) || '预览失败，请重试' })
    } finally {
      previewLoading.value = false
    }
  }

  // Write

  async function mayWrite(): Promise<boolean> {
    // Asked first, because the answer may drop the cash account or send the user to another page,
    // and then the remaining checks are spared.
    if (!(await confirmNegativeBalance())) return false
    const findDuplicate = () => findSameDayDuplicate(sameDayParams(form, form.date))
    if (!(await duplicates.passesSameDay(findDuplicate))) return false
    const needsHolding = form.type === 'sell' || form.type === 'dividend'
    const isLocked = previewData.value.alert_type === 'anchor_lock'
    // Custom assets, and previews that reported an anchor lock, pass without a holding; buys
    // aren't tested for one.
    if (needsHolding && !form.asset.is_custom && holdingOf(form) <= 0 && !isLocked) {
      showToast({ title: '该资产尚无持仓，无法卖出或分红' })
      return false
    }
    return true
  }

  async function submit(calibrates: boolean) {
    if (isSubmitting.value) return
    // Raised before the checks wait, and lowered when they refuse or something throws. An error
    // inside mayWrite is handled like a failed write.
    isSubmitting.value = true
    try {
      if (!(await mayWrite())) {
        isSubmitting.value = false
        return
      }
      await createTransaction(toPayload(form))
    } catch (error) {
      isSubmitting.value = false
      duplicates.remember(error)
      console.error('提交失败:', error)
      tellSubmitFailure(error, '提交失败，请重试')
      return
    }
    announce()
    previewVisible.value = false
    // Wrapped in a function so that the redirect isn't started while it is being handed to
    // leaveLater.
    const calibration = () =>
      redirectTo('/subpages/asset/align-asset/align-asset', { assetId: form.asset.id })
    leaveLater(calibrates ? calibration : undefined)
  }

  function announce() {
    showToast({ title: '提交成功', icon: 'success' })
    // Charts, the dividend brief and the transaction list may still show figures from before this
    // entry, so the caches are emptied and the list is told by an event.
    useChartCacheStore().clearAllCache()
    removeSwrCache('dividend_brief_cache_v2', useUserStore().userInfo)
    if (form.type === 'dividend') emitEvent('dividend_recorded')
    emitEvent('transactionListNeedRefresh')
  }

  // The loading and submitting flags go out read-only, so only the functions here change them;
  // previewVisible stays writable for the page.
  return {
    previewLoading: readonly(previewLoading),
    previewVisible,
    previewData,
    isSubmitting: readonly(isSubmitting),
    inlineDuplicate,
    inlineDuplicateChecking: readonly(inlineDuplicateChecking),
    openPreview,
    submit,
  }
}
