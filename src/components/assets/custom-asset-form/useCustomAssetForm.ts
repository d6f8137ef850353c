import { ref, shallowRef } from 'vue'
import { createAsset, deleteAsset, getAsset, getAssets, updateAsset, type Asset } from '@/api/assets'
import type { CustomAssetPayload } from '@/api/catalogue'
import { readFigure } from '@/api/numbers'
import { useExchangeRate } from '@/components/trades/useExchangeRate'
import { useMutation, type Mutation } from '@/composables/useMutation'
import { showDialog, showToast } from '@/platform/dialogs'
import {
  checkCustomAsset,
  customAssetChange,
  editCustomAssetForm,
  newCustomAsset,
  newCustomAssetForm,
  type CustomAssetForm,
} from '@/services/assets/customAsset'
import { formValidators } from '@/services/assets/formValidators'
import { getOriginalCurrency } from '@/services/assets/holdingMoney'
import { analytics } from '@/utils/analytics'
import { call, silentErrors } from '@/utils/call'
import { getTodayString } from '@/utils/format'
import { trackEdits, type LinkedFields } from '@/utils/mergeEdits'
import { readNumber } from '@/utils/numberInput'
import { showSuccess } from '@/utils/toast'

const together: LinkedFields<CustomAssetForm> = [
  ['holding_pnl', 'holding_is_loss'],
  ['cumulative_pnl', 'cumulative_is_loss'],
  ['interest_enabled', 'annual_rate_display'],
]

/** The form for a custom asset, whose value the user maintains: its state, and how it is saved. */
export function useCustomAssetForm(portfolioId: () => string) {
  const show = shallowRef(false)
  const form = ref<CustomAssetForm>(newCustomAssetForm())
  /** The holding that is being edited; undefined while adding one. */
  const edited = shallowRef<Asset>()
  let edits = trackEdits(form.value, together)
  const { mutate, isSaving, isSubmitDisabled, reset } = useMutation({ single: true })
  const { rate, settled, reload } = useExchangeRate(() =>
    show.value && !edited.value ? form.value.original_currency : undefined,
  )

  /**
   * `before`: the ids of the portfolio's holdings before the form was first sent. If the response was lost, only a
   * holding that isn't among them can come from this form.
   */
  let visit: { before?: Set<string> } = {}

  function open(asset?: Asset) {
    reset()
    visit = {}
    edited.value = asset
    form.value = asset ? editCustomAssetForm(asset) : newCustomAssetForm()
    edits = trackEdits(form.value, together)
    show.value = true
  }

  async function chooseCurrency(currency: string): Promise<void> {
    form.value.original_currency = currency
    await settled()
    if (rate.value === null && show.value) showToast({ title: '获取汇率失败' })
  }

  /** Waits for the exchange rate, with any number of retries; false if the user gives up. */
  async function hasRate(currency: string): Promise<boolean> {
    await settled()
    while (rate.value === null) {
      const { confirm } = await showDialog({
        title: '获取汇率失败',
        content: `没有 ${currency} 的汇率，无法换算成人民币，资产还没有保存。`,
        confirmText: '重试',
      })
      if (!confirm) return false
      await reload()
    }
    return true
  }

  async function confirmStartDate(asset: Asset, startDate: string): Promise<boolean> {
    if ((asset.custom_start_date ?? '') === startDate) return true
    const { confirm } = await showDialog({
      title: '修改起息日',
      content: '起息日决定利息从哪天开始算。修改后会重新计算全部历史利息，累计利息会随之变化。确定要修改吗？',
      confirmText: '确定修改',
      cancelText: '再想想',
    })
    return confirm
  }

  async function add(filled: CustomAssetForm, portfolio: string) {
    const amount = readNumber(filled.amount)
    const visited = visit
    const mutation: Mutation<Asset, Asset> & { draft?: CustomAssetPayload } = {
      name: '这项资产',
      async check() {
        if (!(await hasRate(filled.original_currency))) return false
        mutation.draft = newCustomAsset(filled, portfolio, rate.value!, getTodayString())
        return true
      },
      send(context) {
        visited.before ??= new Set()
        return call(createAsset, { body: mutation.draft! }, context)
      },
      async findDuplicate() {
        const held = await call(getAssets, { portfolio_id: portfolio }, { errorDisplay: 'silent' })
        const before = (visited.before ??= new Set(held.map(({ id }) => id)))
        return held.find(
          (asset) =>
            !before.has(asset.id) &&
            asset.name === filled.name &&
            getOriginalCurrency(asset) === filled.original_currency &&
            readFigure(asset.original_amount ?? asset.amount) === amount,
        )
      },
      async allowDuplicate() {
        const { confirm } = await showDialog({
          title: '这项资产可能已经添加',
          content: '组合里已有一项资产，名称、币种、金额都对得上。\n\n确认是两项不同的资产吗？',
          cancelText: '返回检查',
          confirmText: '仍然添加',
        })
        return confirm
      },
      undo: ({ id }, context) => call(deleteAsset, { id }, context),
      errorText: '保存失败',
      onSuccess(created) {
        analytics.track('asset_add', {
          asset_id: created?.id,
          asset_type: 'custom',
          source: 'portfolio_detail_custom',
          channel: 'manual',
          has_price: Boolean(amount),
        })
      },
    }
    return mutate(mutation)
  }

  function change(asset: Asset, filled: CustomAssetForm) {
    const opened = edits
    let draft = filled
    return mutate(async () => {
      const stored = await call(getAsset, { id: asset.id }, silentErrors)
      const latest = editCustomAssetForm(stored)
      draft = opened.mergeForSaving(latest, draft)
      // Unless the form was opened for another holding meanwhile.
      if (edits === opened) form.value = { ...draft }
      const body = customAssetChange(draft, stored.portfolio_id, latest)
      return {
        name: '这项资产',
        draft: { ...draft, id: asset.id },
        check: () => confirmStartDate(stored, draft.start_date),
        send: (context) => call(updateAsset, { id: asset.id, body }, context),
        errorText: '保存失败',
        onSuccess() {
          analytics.track('asset_update', { asset_id: asset.id, update_type: 'manual' })
        },
      }
    })
  }

  /** Resolves to whether the holding was stored. */
  async function save(): Promise<boolean> {
    const draft = { ...form.value }
    if (!checkCustomAsset(draft, !edited.value)) return false
    const { success } = await formValidators.checkContentSafety(draft.name + draft.description)
    if (!success) return false
    const result = await (edited.value ? change(edited.value, draft) : add(draft, portfolioId()))
    if (result) showSuccess('保存成功')
    return Boolean(result)
  }

  return { show, form, edited, rate, isSaving, isSubmitDisabled, open, chooseCurrency, save }
}
