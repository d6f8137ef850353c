import { ref, shallowRef } from 'vue'
import { useDuplicateCheck } from '@/components/trades/record-form/useDuplicateCheck'
import { stale, useLatest } from '@/composables/useLatest'
import { useSubmitGuard } from '@/composables/useSubmitGuard'
import { showDialog, showToast } from '@/platform/dialogs'
import type { AssetCardItem } from '@/services/assets/assetCard'
import {
  checkCustomAsset,
  createCustomAsset,
  customAssetPayload,
  editCustomAssetForm,
  newCustomAssetForm,
  updateCustomAsset,
  type CustomAssetForm,
} from '@/services/assets/customAsset'
import { getPortfolioAssets } from '@/services/assets/holdings'
import { fetchExchangeRate } from '@/services/trades/trades'
import { useChartCacheStore } from '@/stores/chartCache'
import { analytics } from '@/utils/analytics'
import { getOriginalCurrency } from '@/utils/currency'
import { toFiniteNumberOrNull } from '@/utils/figures'
import { getTodayString } from '@/utils/format'
import { formValidators } from '@/utils/formValidators'
import { showSaveError, showSuccess } from '@/utils/toast'

/** A holding that the user values by hand: what stands in its form, and how it is saved. */
export function useCustomAssetForm(portfolioId: () => string) {
  const form = ref<CustomAssetForm>(newCustomAssetForm())
  /** The holding being changed; none while a new one is added. */
  const edited = shallowRef<AssetCardItem>()
  const { isSubmitting, run } = useSubmitGuard()
  const rateAnswer = useLatest()

  function begin(asset?: AssetCardItem) {
    rateAnswer.forget()
    edited.value = asset
    form.value = asset ? editCustomAssetForm(asset) : newCustomAssetForm()
  }

  /** The rate comes behind the choice; until it is here, nothing counts as one to one. */
  async function chooseCurrency(currency: string): Promise<void> {
    form.value.original_currency = currency || 'CNY'
    form.value.exchange_rate = form.value.original_currency === 'CNY' ? 1 : null
    if (!(await fetchRate())) showToast({ title: '获取汇率失败' })
  }

  async function fetchRate(): Promise<boolean> {
    try {
      const rate = await rateAnswer.ask(fetchExchangeRate(form.value.original_currency))
      if (rate === null) return false
      if (rate !== stale) form.value.exchange_rate = rate
      return true
    } catch (error) {
      console.error('获取汇率失败', error)
      return false
    }
  }

  /** Waits for the rate, and lets the user try again as often as they like; false when they gave up. */
  async function ensureRate(): Promise<boolean> {
    while (!edited.value && form.value.exchange_rate === null) {
      await fetchRate()
      if (form.value.exchange_rate !== null) break
      const { confirm } = await showDialog({
        title: '获取汇率失败',
        content: `没有 ${form.value.original_currency} 的汇率，无法换算成人民币，资产还没有保存。`,
        confirmText: '重试',
      })
      if (!confirm) return false
    }
    return true
  }

  async function confirmStartDate(): Promise<boolean> {
    if (!edited.value || (edited.value.custom_start_date ?? '') === form.value.start_date) return true
    const { confirm } = await showDialog({
      title: '修改起息日',
      content: '起息日决定利息从哪天开始算。修改后会重新计算全部历史利息，累计利息会随之变化。确定要修改吗？',
      confirmText: '确定修改',
      cancelText: '再想想',
    })
    return confirm
  }

  const duplicates = useDuplicateCheck()
  /** After a first try without an answer: whether the portfolio holds nothing like it, or the user wants another. */
  async function isNewHolding(): Promise<boolean> {
    const { name, amount, original_currency: currency } = form.value
    const held = await getPortfolioAssets(portfolioId())
    const isTheSame = held.some(
      (asset) =>
        asset.name === name &&
        getOriginalCurrency(asset) === currency &&
        toFiniteNumberOrNull(asset.original_amount ?? asset.amount) === toFiniteNumberOrNull(amount),
    )
    if (!isTheSame) return true
    const { confirm } = await showDialog({
      title: '这项资产可能已经添加',
      content: '组合里已有一项资产，名称、币种、金额都对得上。\n\n确认是两项不同的资产吗？',
      cancelText: '返回检查',
      confirmText: '仍然添加',
    })
    return confirm
  }

  /** True once the holding is stored. */
  async function save(): Promise<boolean> {
    const saved = await run(async () => {
      const isNew = !edited.value
      if (!checkCustomAsset(form.value, isNew)) return false
      const { success } = await formValidators.checkContentSafety(form.value.name + form.value.description)
      if (!success || !(await ensureRate()) || !(await confirmStartDate())) return false
      if (isNew && duplicates.mayBeStored() && !(await duplicates.passes(isNewHolding))) return false
      try {
        await send()
        useChartCacheStore().clearAllCache()
        showSuccess('保存成功')
        return true
      } catch (error) {
        console.error('保存失败', error)
        if (isNew) duplicates.remember(error)
        showSaveError(error, '保存失败')
        return false
      }
    })
    return saved === true
  }

  async function send(): Promise<void> {
    const asset = edited.value
    const payload = customAssetPayload(form.value, portfolioId(), !asset, getTodayString())
    if (asset) {
      await updateCustomAsset(asset.id, payload)
      analytics.track('asset_update', { asset_id: asset.id, update_type: 'manual' })
      return
    }
    const created = await createCustomAsset(payload)
    analytics.track('asset_add', {
      asset_id: created?.id,
      asset_type: 'custom',
      source: 'portfolio_detail_custom',
      channel: 'manual',
      has_price: Number(payload.amount) > 0,
    })
  }

  return { form, edited, isSubmitting, begin, chooseCurrency, save }
}
