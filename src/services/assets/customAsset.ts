import type { Asset } from '@/records/assets'
import { showToast } from '@/platform/dialogs'
import { toFiniteNumberOrNull } from '@/utils/figures'
import { formValidators } from '@/utils/formValidators'
import { request } from '@/utils/request'
import { assetClassLabel, assetClasses } from './assetAttributes'

/** What stands in the form of a custom holding; texts as typed. */
export interface CustomAssetForm {
  name: string
  description: string
  /** Quantity, amount, currency and rate are asked only for a new holding; later they change by entries. */
  quantity: string
  amount: string
  original_currency: string
  /** CNY for one unit of the currency; null while it isn't known. */
  exchange_rate: number | null
  /** Without their sign, which the two switches give. */
  holding_pnl: string
  holding_is_loss: boolean
  cumulative_pnl: string
  cumulative_is_loss: boolean
  interest_enabled: boolean
  /** Per cent, as typed. */
  annual_rate_display: string
  interest_days_basis: number
  form: string
  start_date: string
  maturity_date: string
  category: string
  market: string
  risk: string
  /** From then on a class no longer brings its usual risk. */
  risk_picked: boolean
}

export const interestDaysBasisOptions = [
  { value: 360, label: '360天/年' },
  { value: 365, label: '365天/年' },
  { value: 366, label: '平年365 / 闰年366' },
]

export function newCustomAssetForm(): CustomAssetForm {
  return {
    name: '',
    description: '',
    quantity: '',
    amount: '',
    original_currency: 'CNY',
    exchange_rate: 1,
    holding_pnl: '',
    holding_is_loss: false,
    cumulative_pnl: '',
    cumulative_is_loss: false,
    interest_enabled: false,
    annual_rate_display: '',
    interest_days_basis: 360,
    form: '',
    start_date: '',
    maturity_date: '',
    category: '',
    market: '',
    risk: '',
    risk_picked: false,
  }
}

export function editCustomAssetForm(asset: Partial<Asset>): CustomAssetForm {
  const rate = toFiniteNumberOrNull(asset.annual_rate)
  const holding = toFiniteNumberOrNull(asset.manual_holding_pnl_original)
  const cumulative = toFiniteNumberOrNull(asset.cumulative_pnl_original)
  const category = asset.custom_asset_category ?? ''
  return {
    ...newCustomAssetForm(),
    name: asset.name ?? '',
    description: asset.description ?? '',
    original_currency: asset.original_currency || 'CNY',
    exchange_rate: toFiniteNumberOrNull(asset.exchange_rate),
    holding_pnl: holding === null ? '' : String(Math.abs(holding)),
    holding_is_loss: (holding ?? 0) < 0,
    cumulative_pnl: cumulative === null ? '' : String(Math.abs(cumulative)),
    cumulative_is_loss: (cumulative ?? 0) < 0,
    interest_enabled: asset.interest_enabled === true,
    annual_rate_display: rate ? (rate * 100).toFixed(2) : '',
    interest_days_basis: asset.interest_days_basis || 360,
    form: asset.custom_asset_form ?? '',
    start_date: asset.custom_start_date ?? '',
    maturity_date: asset.custom_maturity_date ?? '',
    // A class that the app doesn't know stays what it is.
    category: assetClassLabel(category),
    market: asset.custom_invest_market ?? '',
    risk: asset.custom_risk_level ?? '',
    risk_picked: true,
  }
}

/** A class brings its usual risk until the user chose one. */
export function chooseAssetClass(form: CustomAssetForm, category: string): void {
  form.category = category
  if (!form.risk_picked) form.risk = assetClasses[category]?.risk ?? ''
}

export function switchInterest(form: CustomAssetForm, enabled: boolean, today: string): void {
  form.interest_enabled = enabled
  if (enabled) form.start_date ||= today
}

/** Says what is wrong in a toast, the first thing first. */
export function checkCustomAsset(form: CustomAssetForm, isNew: boolean): boolean {
  const refuse = (title: string) => {
    showToast({ title })
    return false
  }
  if (form.interest_enabled) {
    if (!form.start_date) return refuse('请选择起息日')
    if (!((toFiniteNumberOrNull(form.annual_rate_display) ?? 0) > 0)) {
      return refuse('请填写有效的年利率（大于0）')
    }
  }
  if (!form.form) return refuse('请选择资产类型')
  if (!formValidators.checkLength(form.name, 1, 20, '资产名称')) return false
  if (!formValidators.checkLength(form.description, 0, 100, '资产描述')) return false
  if (form.start_date && form.maturity_date && form.maturity_date < form.start_date) {
    return refuse('到期日期不能早于起息日')
  }
  if (isNew) {
    if (!form.amount.trim()) return refuse('请输入持有金额')
    const amount = formValidators.validateAmount(form.amount, { min: 0, max: 1_000_000_000 })
    if (!amount.isValid) return refuse(amount.message)
  }
  const optional = [form.holding_pnl, form.cumulative_pnl, isNew ? form.quantity : '']
  if (optional.some((text) => text.trim() && toFiniteNumberOrNull(text) === null)) {
    return refuse('请输入有效的数字')
  }
  return true
}

/** What a checked form sends; a change leaves out amount, currency, quantity and type. */
export function customAssetPayload(
  form: CustomAssetForm,
  portfolioId: string,
  isNew: boolean,
  today: string,
): Record<string, unknown> {
  const hasRate = form.interest_enabled && form.annual_rate_display !== ''
  const holding = signedFigure(form.holding_pnl, form.holding_is_loss)
  const cumulative = signedFigure(form.cumulative_pnl, form.cumulative_is_loss)
  return {
    name: form.name,
    description: form.description,
    portfolio_id: portfolioId,
    is_custom: true,
    annual_rate: hasRate ? (Number(form.annual_rate_display) / 100).toFixed(4) : null,
    interest_enabled: form.interest_enabled,
    interest_days_basis: form.interest_days_basis || 360,
    ...(isNew && amounts(form)),
    custom_asset_category: form.category,
    custom_invest_market: form.market,
    custom_risk_level: form.risk,
    custom_asset_form: form.form,
    custom_maturity_date: form.maturity_date,
    ...(form.interest_enabled && { custom_start_date: form.start_date }),
    ...(holding !== null && { manual_holding_pnl_original: holding }),
    ...(cumulative !== null && { cumulative_pnl_original: cumulative }),
    ...(isNew && cumulative !== null && { cumulative_pnl_date: today }),
  }
}

function amounts(form: CustomAssetForm): Record<string, unknown> {
  const amount = formValidators.validateAmount(form.amount).value ?? 0
  const rate = form.original_currency === 'CNY' ? 1 : form.exchange_rate
  // At a rate of 1 the holding would be worth a wrong sum for good.
  if (!rate) throw new Error('a foreign amount needs its exchange rate')
  return {
    original_amount: amount,
    original_currency: form.original_currency || 'CNY',
    exchange_rate: rate,
    amount: amount * rate,
    quantity: toFiniteNumberOrNull(form.quantity) ?? 0,
    type: form.category ? (assetClasses[form.category]?.type ?? 'other') : null,
  }
}

function signedFigure(text: string, isLoss: boolean): number | null {
  const figure = toFiniteNumberOrNull(text.trim())
  if (figure === null || !isLoss) return figure
  return figure === 0 ? 0 : -Math.abs(figure)
}

export function createCustomAsset(data: Record<string, unknown>): Promise<{ id: string }> {
  return request<{ id: string }>({ url: '/assets/', method: 'POST', data })
}

export function updateCustomAsset(id: string, data: Record<string, unknown>): Promise<unknown> {
  return request({ url: `/assets/${encodeURIComponent(id)}`, method: 'PUT', data })
}

export function deleteAsset(id: string): Promise<unknown> {
  return request({ url: `/assets/${encodeURIComponent(id)}`, method: 'DELETE' })
}
