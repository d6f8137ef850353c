import { createTransaction, deleteTransaction, findSameDay, previewTransaction } from '@/api/trades'
import { openCashAccount } from '@/components/trades/money-source/openCashAccount'
import { confirmDuplicate, showFormatError } from '@/components/trades/record-form/messages'
import { useDesensitize } from '@/composables/useDesensitize'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { useMutation } from '@/composables/useMutation'
import { usePreview } from '@/composables/usePreview'
import { showToast } from '@/platform/dialogs'
import { redirectTo } from '@/platform/pages'
import { calibrationPage } from '@/services/assets/alignment'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import { noSource } from '@/services/trades/moneySource'
import {
  canPreview,
  contractNoteGap,
  dividendTaxProblem,
  findMalformedField,
  holdingOf,
  isDividendOfClosedPosition,
  oversold,
  sameDayParams,
  toPayload,
  type RecordForm,
} from '@/services/trades/recordForm'
import { call, interactiveTimeout, silentErrors } from '@/utils/call'
import { formatMoney, formatTrimmedNumber } from '@/utils/format'
import { explain } from '@/utils/toast'
import { askWhichDividend } from './askWhichDividend'
import type { FundSource } from './useFundSource'
import type { RecordFormState } from './useRecordForm'

/** Validates, previews and saves the form. Exactly what the preview shows is saved, once. */
export function useRecordSubmission(state: RecordFormState, fund: FundSource) {
  const { form, money } = state
  const preview = usePreview({
    settled: state.settled,
    draft: async () => (isReady(form.value) && (await ensureExchangeRate()) ? form.value : undefined),
    calculate: (draft) =>
      call(
        previewTransaction,
        { body: toPayload(draft) },
        { errorDisplay: 'silent', timeout: interactiveTimeout, retryCount: 1 },
      ),
  })

  async function ensureExchangeRate(): Promise<boolean> {
    if (!state.needsRate() || form.value.exchangeRate !== null) return true
    await state.trade.exchange.reload()
    if (form.value.exchangeRate !== null) return true
    showToast({ title: '暂时查不到汇率，请稍后重试' })
    return false
  }

  const { mutate, isSubmitDisabled } = useMutation({ single: true })
  const leaveLater = useLeaveLater()
  const { maskFormatted } = useDesensitize()

  /** If the chosen cash account doesn't exist yet, creates it. */
  async function withCashAccount(draft: RecordForm): Promise<RecordForm> {
    if (draft.source.kind !== 'cash' || draft.source.id) return draft
    const id = await openCashAccount(getAssetDisplayCurrency(draft.asset), silentErrors)
    return { ...draft, source: id ? { kind: 'cash', id } : noSource }
  }

  /** Asks about a negative balance. Returns the transaction to continue with; undefined if the user cancels. */
  async function checkBalance(draft: RecordForm): Promise<RecordForm | undefined> {
    const decision = await fund.askAboutNegativeBalance(draft)
    if (decision !== 'without-cash') return decision && draft
    money.source.value = noSource
    const changed = { ...draft, source: noSource }
    if (preview.shown.value) preview.shown.value = { ...preview.shown.value, draft: changed }
    return changed
  }

  function hasHolding(draft: RecordForm): boolean {
    const needsHolding = draft.type === 'sell' || draft.type === 'dividend'
    const isLocked = preview.shown.value?.result.alert_type === 'anchor_lock'
    if (!needsHolding || holdingOf(draft) > 0 || isLocked || isDividendOfClosedPosition(draft)) return true
    showToast({ title: '该资产尚无持仓，无法卖出或分红' })
    return false
  }

  async function submit(calibrates: boolean) {
    if (!preview.shown.value) return
    // Read the draft only once: after a lost response, the sheet may already show another transaction.
    let { draft } = preview.shown.value
    const result = await mutate({
      name: '这笔记录',
      get draft() {
        return toPayload(draft)
      },
      async check() {
        const settled = await checkBalance(await withCashAccount(draft))
        if (!settled || !hasHolding(settled)) return false
        const clear = await askWhichDividend(settled, maskFormatted)
        if (clear) draft = clear
        return Boolean(clear)
      },
      findDuplicate: async () =>
        (await call(findSameDay, sameDayParams(draft), { errorDisplay: 'silent' })).duplicate,
      allowDuplicate: confirmDuplicate,
      send: (context) => call(createTransaction, { body: toPayload(draft) }, context),
      undo: ({ id }, context) => call(deleteTransaction, { id }, context),
      errorText: '提交失败，请重试',
    })
    if (!result) return
    showToast({ title: '提交成功', icon: 'success' })
    preview.isOpen.value = false
    const calibration = () => redirectTo(...calibrationPage(draft.asset))
    leaveLater(calibrates ? calibration : undefined)
  }

  return { preview, isSubmitDisabled, submit }
}

/** Whether the form can be previewed. If not, tells the user why. */
function isReady(form: RecordForm): boolean {
  if (!canPreview(form)) {
    showToast({ title: '请先填写必填项' })
    return false
  }
  const malformed = findMalformedField(form)
  if (malformed) {
    void showFormatError(malformed)
    return false
  }
  const taxProblem = dividendTaxProblem(form)
  if (taxProblem) {
    showToast({ title: taxProblem })
    return false
  }
  const excess = oversold(form)
  if (excess > 0) {
    const held = formatTrimmedNumber(holdingOf(form))
    const { per } = getAssetUnit(form.asset.type, form.asset.unit)
    void explain(
      '卖出份额超出持有',
      `当前持有 ${held} ${per}，本次卖出 ${form.quantity} ${per}，超出 ${formatTrimmedNumber(excess)} ${per}。若您要全部卖出，请填写 ${held} ${per}。`,
    )
    return false
  }
  const gap = contractNoteGap(form)
  if (!gap) return true
  void explain(
    '三项金额对不上',
    `成交金额、费用和${form.type === 'buy' ? '实际支出' : '实际到手'}相差 ${formatMoney(Math.abs(gap))}，请对照交割单核对后再预览。`,
    '去修改',
  )
  return false
}
