import type { Asset, AssetChange } from '@/api/assets'
import type { CustomAssetPayload } from '@/api/catalogue'
import { readFigure } from '@/api/numbers'
import { showToast } from '@/platform/dialogs'
import { formValidators } from '@/services/assets/formValidators'
import { withDecimals } from '@/utils/format'
import { numberOrZero, readNumber, readProfit } from '@/utils/numberInput'
import { assetClassLabel, assetClasses } from './assetAttributes'

/** The form of a custom asset; numbers are texts as typed. */
export interface CustomAssetForm {
  name: string
  description: string
  /** Quantity and amount are only typed for a new asset; later, transactions change them. */
  quantity: string
  amount: string
  original_currency: string
  /** Without a sign, which `holding_is_loss` and `cumulative_is_loss` determine. */
  holding_pnl: string
  holding_is_loss: boolean
  cumulative_pnl: string
  cumulative_is_loss: boolean
  interest_enabled: boolean
  /** In percent, as typed. */
  annual_rate_display: string
  interest_days_basis: number
  form: string
  start_date: string
  maturity_date: string
  category: string
  market: string
  risk: string
  /** The user chose a risk level, so a new asset class doesn't change it. */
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
  const rate = readFigure(asset.annual_rate)
  const holding = readFigure(asset.manual_holding_pnl_original)
  const cumulative = readFigure(asset.cumulative_pnl_original)
  const category = asset.custom_asset_category ?? ''
  return {
    ...newCustomAssetForm(),
    name: asset.name ?? '',
    description: asset.description ?? '',
    original_currency: asset.original_currency || 'CNY',
    holding_pnl: holding === undefined ? '' : String(Math.abs(holding)),
    holding_is_loss: (holding ?? 0) < 0,
    cumulative_pnl: cumulative === undefined ? '' : String(Math.abs(cumulative)),
    cumulative_is_loss: (cumulative ?? 0) < 0,
    interest_enabled: asset.interest_enabled === true,
    annual_rate_display: rate ? withDecimals(rate * 100, 2) : '',
    interest_days_basis: asset.interest_days_basis || 360,
    form: asset.custom_asset_form ?? '',
    start_date: asset.custom_start_date ?? '',
    maturity_date: asset.custom_maturity_date ?? '',
    // An unknown class is kept.
    category: assetClassLabel(category),
    market: asset.custom_invest_market ?? '',
    risk: asset.custom_risk_level ?? '',
    risk_picked: true,
  }
}

/** Also sets the default risk of the class, unless the user has chosen one. */
export function chooseAssetClass(form: CustomAssetForm, category: string): void {
  form.category = category
  if (!form.risk_picked) form.risk = assetClasses[category]?.risk ?? ''
}

export function switchInterest(form: CustomAssetForm, enabled: boolean, today: string): void {
  form.interest_enabled = enabled
  if (enabled) form.start_date ||= today
}

/** Validates the form, and shows the first error in a toast. */
export function checkCustomAsset(form: CustomAssetForm, isNew: boolean): boolean {
  const refuse = (title: string) => {
    showToast({ title })
    return false
  }
  if (form.interest_enabled) {
    if (!form.start_date) return refuse('请选择起息日')
    if (numberOrZero(form.annual_rate_display) <= 0) {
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
  if (optional.some((text) => text.trim() && readNumber(text) === undefined)) {
    return refuse('请输入有效的数字')
  }
  if (isNew && numberOrZero(form.quantity) < 0) return refuse('持仓份额不能小于 0')
  return true
}

/**
 * The changes to send; `newCustomAsset` adds the amount. Unchanged profits are omitted, so that they keep the date on
 * which the user entered them.
 */
export function customAssetChange(form: CustomAssetForm, portfolioId: string, before?: CustomAssetForm) {
  const rate = form.interest_enabled ? readNumber(form.annual_rate_display) : undefined
  const changed = (valueOf: (form: CustomAssetForm) => number | undefined) =>
    before && valueOf(before) === valueOf(form) ? undefined : valueOf(form)
  const holding = changed((each) => readProfit(each.holding_pnl, each.holding_is_loss))
  const cumulative = changed((each) => readProfit(each.cumulative_pnl, each.cumulative_is_loss))
  return {
    name: form.name,
    description: form.description,
    portfolio_id: portfolioId,
    is_custom: true,
    annual_rate: rate === undefined ? null : withDecimals(rate / 100, 4),
    interest_enabled: form.interest_enabled,
    interest_days_basis: form.interest_days_basis || 360,
    custom_asset_category: form.category,
    custom_invest_market: form.market,
    custom_risk_level: form.risk,
    custom_asset_form: form.form,
    custom_maturity_date: form.maturity_date,
    ...(form.interest_enabled && { custom_start_date: form.start_date }),
    ...(holding !== undefined && { manual_holding_pnl_original: holding }),
    ...(cumulative !== undefined && { cumulative_pnl_original: cumulative }),
  } satisfies AssetChange
}

/** `exchangeRate`: CNY per unit of the form's currency. */
export function newCustomAsset(
  form: CustomAssetForm,
  portfolioId: string,
  exchangeRate: number,
  today: string,
): CustomAssetPayload {
  const change = customAssetChange(form, portfolioId)
  const amount = numberOrZero(form.amount)
  return {
    ...change,
    original_amount: amount,
    original_currency: form.original_currency,
    exchange_rate: exchangeRate,
    amount: amount * exchangeRate,
    quantity: numberOrZero(form.quantity),
    type: form.category ? (assetClasses[form.category]?.type ?? 'other') : null,
    ...(change.cumulative_pnl_original !== undefined && { cumulative_pnl_date: today }),
  }
}
