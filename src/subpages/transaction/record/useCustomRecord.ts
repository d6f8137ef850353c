/*
 * Holds the state and actions for recording a trade or a value adjustment of a custom asset. load
 * brings the asset, its exchange rate and its default linked asset, while the typed figures
 * collect in form. openPreview checks those figures and fetches a preview; submit runs the
 * duplicate check, writes the entry, patches the profit figures and hands over to finish, which
 * tells the outcome and leaves. Preview and write both build their request through payload, so
 * they read the same refs.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { showDialog, showToast } from '@/platform/dialogs'
import { emitEvent } from '@/platform/events'
import { redirectTo } from '@/platform/pages'
import type { Asset } from '@/records/assets'
import type { TransactionPreviewResult } from '@/records/trades'
import {
  currentValueOf,
  malformedCustomField,
  profitPatch,
  type CustomTradeForm,
  type CustomTradeType,
} from '@/services/trades/customTrade'
import {
  createTransaction,
  fetchExchangeRate,
  findSameDayDuplicate,
  previewTransaction,
} from '@/services/trades/trades'
import { toNumberOrZero } from '@/services/trades/transactionLabels'
import { buildTransactionPayload } from '@/services/trades/transactionPayload'
import { useChartCacheStore } from '@/stores/chartCache'
import { analytics } from '@/utils/analytics'
import { getAmountBucket } from '@/utils/currency'
import { formatMoney, getTodayString } from '@/utils/format'
import { request } from '@/utils/request'
import { serverReason } from '@/utils/toast'
import { tell, tellFormatProblem, tellSubmitFailure } from '@/components/trades/record-form/messages'
import { useDuplicateCheck } from '@/components/trades/record-form/useDuplicateCheck'

/** Records one entry of a custom asset: one press makes at most one. */
export function useCustomRecord() {
  const today = getTodayString()
  // Stands in until load replaces it. The ref is shallow, so a new asset has to be assigned whole;
  // changing one of its properties would not update currentValue.
  const asset = shallowRef<Asset>({ id: '', portfolio_id: '', name: '加载中...', original_currency: 'CNY' })
  const loaded = ref(false)
  /** Why the asset couldn't be had. */
  const failure = ref('')
  const loading = ref(false)
  const date = ref(today)
  const remark = ref('')
  // Null means that nothing has been chosen yet; load fills in the asset's own link only in that
  // case.
  const linkedAssetId = ref<string | null>(null)
  /** CNY for one unit of the asset's currency; null while it isn't known. */
  const exchangeRate = ref<number | null>(1)
  const form = reactive<CustomTradeForm>({
    type: 'buy',
    originalAmount: '',
    fee: '0',
    holdingPnl: '',
    holdingLoss: false,
    cumulativePnl: '',
    cumulativeLoss: false,
  })

  const currentValue = computed(() => currentValueOf(asset.value))
  // For an adjustment the typed amount is the new total: with a current value of 1000, typing 1200
  // gives 200 and typing 900 gives -100. An empty field gives 0, not minus the whole value.
  const change = computed(() =>
    form.type === 'adjustment' && form.originalAmount
      ? toNumberOrZero(form.originalAmount) - currentValue.value
      : 0,
  )

  const pathOf = (id: string) => `/assets/${encodeURIComponent(id)}`
  const fetchAsset = (id: string) => request<Asset>({ url: pathOf(id), errorDisplay: 'silent' })

  // A switch resets the typed figures, so an amount entered for a trade isn't taken for a new
  // total. The remark and the linked asset stay.
  function selectType(type: CustomTradeType) {
    Object.assign(form, {
      type,
      originalAmount: '',
      fee: type === 'adjustment' ? '' : '0',
      holdingPnl: '',
      holdingLoss: false,
      cumulativePnl: '',
      cumulativeLoss: false,
    })
    // slice keeps the ten characters of the day and drops any time after them; without a price
    // date the adjustment starts on today.
    if (type === 'adjustment') date.value = asset.value.price_date?.slice(0, 10) || today
  }

  async function loadRate() {
    const currency = asset.value.original_currency || 'CNY'
    // Set to null before the wait, so that no old figure passes for the rate of a foreign currency
    // meanwhile.
    exchangeRate.value = currency === 'CNY' ? 1 : null
    if (currency === 'CNY') return
    const quoted = await fetchExchangeRate(currency).catch(() => null)
    // When the quote fails or is missing, the rate stored with the asset serves instead. A stored
    // rate that is absent, zero or not a number becomes null, which makes openPreview try again.
    exchangeRate.value = quoted ?? (Number(asset.value.exchange_rate) || null)
  }

  async function load(id: string) {
    loading.value = true
    try {
      asset.value = await fetchAsset(id)
      failure.value = ''
    } catch (error) {
      console.error('[subpages/transaction/record/record-custom]', error)
      failure.value = serverReason(error) || '请检查网络后重试'
      return
    } finally {
      loading.value = false
    }
    loaded.value = true
    if (form.type === 'adjustment') date.value = asset.value.price_date?.slice(0, 10) || today
    await loadRate()
    linkedAssetId.value ??= asset.value.linked_asset_id ?? null
  }

  /** Another page may have changed the asset; what was typed stays. */
  async function refresh() {
    // A failed request rejects to the caller, and the asset held so far stays.
    if (loaded.value) asset.value = await fetchAsset(asset.value.id)
  }

  const payload = () =>
    buildTransactionPayload({
      asset: asset.value,
      type: form.type,
      date: date.value,
      originalAmount: form.originalAmount,
      fee: form.fee,
      remark: remark.value,
      exchangeRate: exchangeRate.value,
      linkedAssetId: linkedAssetId.value,
    })

  const showPreview = ref(false)
  const previewLoading = ref(false)
  const previewData = shallowRef<TransactionPreviewResult>({})
  /** Taken from the press until the page is gone, or until the write has failed. */
  const submitting = ref(false)
  const leaveLater = useLeaveLater()

  async function openPreview() {
    if (previewLoading.value || submitting.value) return
    if (!form.originalAmount.trim()) return showToast({ title: '请先填写必填项' })
    const malformed = malformedCustomField(form)
    if (malformed) return void tellFormatProblem(malformed)
    previewLoading.value = true
    try {
      // The rate gets a second chance here, since its request may have failed in load. If it is
      // still null, no preview is asked for.
      if (exchangeRate.value === null) await loadRate()
      if (exchangeRate.value === null) return showToast({ title: '暂时查不到汇率，请稍后重试' })
      previewData.value = await previewTransaction(payload())
      showPreview.value = true
    } catch (error) {
      tellSubmitFailure(error, '预览失败，请重试')
    } finally {
      previewLoading.value = false
    }
  }

  const duplicates = useDuplicateCheck()

  function passesDuplicateCheck(): Promise<boolean> {
    if (form.type === 'adjustment') return duplicates.passes(isStillCurrent)
    const amount = toNumberOrZero(form.originalAmount)
    // Without a positive amount there is nothing to compare, so the look-up is skipped and the
    // check passes.
    if (amount <= 0) return Promise.resolve(true)
    const question = { asset_id: asset.value.id, date: date.value, direction: form.type, amount }
    return duplicates.passesSameDay(() => findSameDayDuplicate(question))
  }

  /** A correction is booked as a change of the value that the page knows, so that value must still hold. */
  async function isStillCurrent(): Promise<boolean> {
    // Has to be read before refresh: currentValue follows the asset, so afterwards it already
    // shows the new total. If 1000 was known and the books now say 1050, the preview closes, the
    // user is told and the write is stopped.
    const known = currentValue.value
    await refresh()
    if (currentValue.value === known) return true
    showPreview.value = false
    const value = formatMoney(currentValue.value, asset.value.original_currency)
    await tell('总资产已有变化', `账本里的总资产现在是 ${value}，请核对后再预览。`)
    return false
  }

  async function submit() {
    if (submitting.value) return
    // Raised before the first await; a second press during the duplicate check would otherwise get
    // through.
    submitting.value = true
    if (!(await passesDuplicateCheck())) {
      submitting.value = false
      return
    }
    const body = payload()
    try {
      const stored = await createTransaction(body)
      // Profits are patched only after the entry is stored. On this path submitting isn't lowered,
      // so the same entry can't be sent again while the page is leaving.
      await finish(await savesProfits(), stored?.anchor_warning, asset.value.id)
    } catch (error) {
      submitting.value = false
      duplicates.remember(error)
      console.error('记录失败:', error)
      tellSubmitFailure(error, '记录失败')
      return
    }
    analytics.track('transaction_add', {
      transaction_type: form.type,
      has_asset: true,
      amount: getAmountBucket(body.amount),
      original_amount: getAmountBucket(body.original_amount),
      currency: body.original_currency,
    })
  }

  /** False when the entry is stored and its profit figures are not. */
  async function savesProfits(): Promise<boolean> {
    // No patch means that there is nothing to save, which counts as success. A failed request
    // becomes false rather than an exception, because submit would report an exception as an entry
    // that wasn't recorded.
    const patch = profitPatch(form)
    if (!patch) return true
    try {
      await request({ url: pathOf(asset.value.id), method: 'PATCH', data: patch, errorDisplay: 'silent' })
      return true
    } catch (error) {
      console.error('更新收益字段失败', error)
      return false
    }
  }

  async function finish(profitsSaved: boolean, warning: string | null | undefined, assetId: string) {
    useChartCacheStore().clearAllCache()
    emitEvent('transactionListNeedRefresh')
    showPreview.value = false
    if (!profitsSaved) {
      await showDialog({
        title: '修正已记录，收益未更新',
        content: '总资产已经改好；持仓收益和累计收益没有保存成功，请稍后在「收益设置」里补填。',
        confirmText: '知道了',
        showCancel: false,
      })
    } else showToast({ title: '记录成功', icon: 'success' })
    if (warning) {
      const { confirm } = await showDialog({
        title: '需要重新校准',
        content: warning,
        cancelText: '稍后',
        confirmText: '去校准',
      })
      // Returning here keeps the plain leaveLater below from running as well; a declined dialog
      // falls through to it.
      if (confirm) return leaveLater(() => redirectTo('/subpages/asset/align-asset/align-asset', { assetId }))
    }
    leaveLater()
  }

  return {
    asset,
    loaded,
    failure,
    loading,
    date,
    today,
    remark,
    linkedAssetId,
    exchangeRate,
    form,
    currentValue,
    change,
    selectType,
    load,
    refresh,
    showPreview,
    previewLoading,
    previewData,
    submitting,
    openPreview,
    submit,
  }
}
