import { computed, reactive, shallowRef } from 'vue'
import { getAsset, updateManualProfit, type Asset, type AssetChange } from '@/api/assets'
import {
  createTransaction,
  deleteTransaction,
  findSameDay,
  previewTransaction,
  type SameDayDuplicate,
  type TransactionPreviewResult,
} from '@/api/trades'
import { useMoneySource } from '@/components/trades/money-source/useMoneySource'
import { confirmDuplicate, showFormatError } from '@/components/trades/record-form/messages'
import { useExchangeRate } from '@/components/trades/useExchangeRate'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { usePreview } from '@/composables/usePreview'
import { useQuery } from '@/composables/useQuery'
import { showDialog, showToast } from '@/platform/dialogs'
import { usePage } from '@/platform/pageLifecycle'
import { redirectTo } from '@/platform/pages'
import { calibrationPage } from '@/services/assets/alignment'
import {
  currentValueOf,
  malformedCustomField,
  profitPatch,
  type CustomTradeForm,
  type CustomTradeType,
} from '@/services/trades/customTrade'
import type { MoneySource } from '@/services/trades/moneySource'
import { buildTransactionPayload } from '@/services/trades/transactionPayload'
import { analytics } from '@/utils/analytics'
import { call, interactiveTimeout, isOutcomeUnknown } from '@/utils/call'
import { getAmountBucket } from '@/utils/currency'
import { formatMoney, getTodayString } from '@/utils/format'
import { numberOrZero } from '@/utils/numberInput'
import { explain } from '@/utils/toast'
import { loadingAsset } from './useRecordForm'

const nothingTyped = {
  originalAmount: '',
  holdingPnl: '',
  holdingLoss: false,
  cumulativePnl: '',
  cumulativeLoss: false,
}

interface Draft extends CustomTradeForm {
  asset: Asset
  date: string
  remark: string
  exchangeRate: number | null
  source: MoneySource
}

const toPayload = ({ exchangeRate, ...draft }: Draft) =>
  buildTransactionPayload({ ...draft, exchangeRate: exchangeRate ?? undefined })

/** The form that records a transaction of a custom asset. Exactly what the preview shows is saved, once. */
export function useCustomRecord() {
  const { query } = usePage()
  const today = computed(getTodayString)
  const holding = useQuery(getAsset, () => (query.assetId ? { id: query.assetId } : undefined))
  const asset = computed(() => holding.data.value ?? loadingAsset)
  const form = reactive<CustomTradeForm>({ type: 'buy', fee: '0', ...nothingTyped })
  const remark = shallowRef('')

  const chosenDate = shallowRef<string>()
  const date = computed({
    get: () => chosenDate.value ?? today.value,
    set: (day) => (chosenDate.value = day),
  })

  const exchange = useExchangeRate(
    () => asset.value.original_currency,
    () => date.value,
  )
  /** CNY per unit of the asset's currency; null until known. */
  const exchangeRate = computed(
    () =>
      exchange.rate.value ??
      (exchange.isFetching.value ? null : numberOrZero(asset.value.exchange_rate) || null),
  )
  const money = useMoneySource(() => holding.data.value, { offersCash: false })

  const currentValue = computed(() => currentValueOf(asset.value))
  /**
   * The difference between the typed and the current value. Undefined for an earlier date, for which only the preview
   * calculates it.
   */
  const change = computed(() => {
    if (date.value !== today.value) return undefined
    return form.originalAmount ? numberOrZero(form.originalAmount) - currentValue.value : 0
  })

  function selectType(type: CustomTradeType) {
    // A correction starts with today's date and value.
    if (type === 'adjustment') chosenDate.value = undefined
    Object.assign(form, { type, fee: type === 'adjustment' ? '' : '0', ...nothingTyped })
  }

  if (query.type === 'adjustment') selectType('adjustment')

  const preview = usePreview<Draft, TransactionPreviewResult>({
    async settled() {
      await holding.settled()
      await exchange.settled()
    },
    draft: async () => {
      if (!form.originalAmount.trim()) return void showToast({ title: '请先填写必填项' })
      const malformed = malformedCustomField(form)
      if (malformed) return void showFormatError(malformed)
      if (exchangeRate.value === null) await exchange.reload()
      if (exchangeRate.value === null) return void showToast({ title: '暂时查不到汇率，请稍后重试' })
      return {
        ...form,
        asset: asset.value,
        date: date.value,
        remark: remark.value,
        exchangeRate: exchangeRate.value,
        source: money.source.value,
      }
    },
    calculate: (draft) =>
      call(
        previewTransaction,
        { body: toPayload(draft) },
        { errorDisplay: 'silent', timeout: interactiveTimeout, retryCount: 1 },
      ),
  })

  const { mutate, isSubmitDisabled } = useMutation({ single: true })
  const leaveLater = useLeaveLater()

  /** The backend stores a correction as a difference, so the current value must still be the one in the preview. */
  async function isStillCurrent(draft: Draft): Promise<boolean> {
    await holding.reload()
    if (currentValue.value === currentValueOf(draft.asset)) return true
    preview.isOpen.value = false
    const value = formatMoney(currentValue.value, asset.value.original_currency)
    await explain('总资产已有变化', `账本里的总资产现在是 ${value}，请核对后再预览。`)
    return false
  }

  async function submit() {
    if (!preview.shown.value) return
    const { draft } = preview.shown.value
    const body = toPayload(draft)
    const patch = profitPatch(draft)
    const result = await mutate(async () => {
      if (draft.type === 'adjustment' && !(await isStillCurrent(draft))) return undefined
      return {
        name: '这笔记录',
        draft: { body, patch },
        findDuplicate: () => findDuplicate(draft),
        allowDuplicate: async (same) => same === 'corrected' || confirmDuplicate(same),
        async send(context) {
          const { id, anchor_warning } = await call(createTransaction, { body }, context)
          return { id, anchor_warning, profitsSaved: await savesProfits(draft.asset.id, id, patch, context) }
        },
        undo: ({ id }, context) => call(deleteTransaction, { id }, context),
        onSuccess() {
          analytics.track('transaction_add', {
            transaction_type: draft.type,
            has_asset: true,
            amount: getAmountBucket(body.amount),
            original_amount: getAmountBucket(body.original_amount),
            currency: body.original_currency,
          })
        },
        errorText: '记录失败',
      }
    })
    if (!result) return
    preview.isOpen.value = false
    await showStored(result.response?.profitsSaved ?? !patch)
    const isCalibrated = await offersCalibration(result.response?.anchor_warning)
    const calibration = () => redirectTo(...calibrationPage(draft.asset))
    leaveLater(isCalibrated ? calibration : undefined)
  }

  return {
    holding,
    asset,
    date,
    today,
    remark,
    source: money.source,
    exchangeRate,
    form,
    currentValue,
    change,
    selectType,
    preview,
    isSubmitDisabled,
    submit,
  }
}

/** Finds an equal transaction. For a correction: whether the asset already has the new value. */
async function findDuplicate(draft: Draft): Promise<SameDayDuplicate | 'corrected' | null> {
  const { asset, date, type } = draft
  const amount = numberOrZero(draft.originalAmount)
  if (type === 'adjustment') {
    const value = currentValueOf(await call(getAsset, { id: asset.id }, { errorDisplay: 'silent' }))
    return value === amount && value !== currentValueOf(asset) ? 'corrected' : null
  }
  if (amount <= 0) return null
  const params = { asset_id: asset.id, date, direction: type, amount }
  return (await call(findSameDay, params, { errorDisplay: 'silent' })).duplicate
}

/** Resolves to false if the transaction was saved but the backend refused its profit figures. */
async function savesProfits(
  id: string,
  correction: string,
  patch: AssetChange | undefined,
  context: MutationContext,
): Promise<boolean> {
  if (!patch) return true
  try {
    await call(updateManualProfit, { id, body: { ...patch, transaction_id: correction } }, context)
    return true
  } catch (failure) {
    if (isOutcomeUnknown(failure)) throw failure
    console.error('更新收益字段失败', failure)
    return false
  }
}

async function showStored(profitsSaved: boolean) {
  if (profitsSaved) return showToast({ title: '记录成功', icon: 'success' })
  await explain(
    '修正已记录，收益未更新',
    '总资产已经改好；持仓收益和累计收益没有保存成功，请稍后在「收益设置」里补填。',
  )
}

async function offersCalibration(warning: string | null | undefined): Promise<boolean> {
  if (!warning) return false
  const { confirm } = await showDialog({
    title: '需要重新校准',
    content: warning,
    cancelText: '稍后',
    confirmText: '去校准',
  })
  return confirm
}
