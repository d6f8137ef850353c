import { describe, expect, it } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import {
  checkCustomAsset,
  chooseAssetClass,
  customAssetChange,
  editCustomAssetForm,
  newCustomAsset,
  newCustomAssetForm,
  type CustomAssetForm,
} from './customAsset'

const filled = (fields: Partial<CustomAssetForm> = {}): CustomAssetForm => ({
  ...newCustomAssetForm(),
  name: '大额存单',
  form: 'deposit',
  amount: '100',
  ...fields,
})
const withInterest = { interest_enabled: true, start_date: '2025-01-10', annual_rate_display: '1.25' }

describe('# the form of a custom asset', () => {
  it.each<[Partial<CustomAssetForm>, string | undefined]>([
    [{}, undefined],
    [{ amount: '0' }, undefined],
    [withInterest, undefined],
    [{ ...withInterest, annual_rate_display: '0' }, '请填写有效的年利率（大于0）'],
    [{ ...withInterest, start_date: '' }, '请选择起息日'],
    [{ form: '' }, '请选择资产类型'],
    [{ name: '字'.repeat(20) }, undefined],
    [{ name: '字'.repeat(21) }, '资产名称长度不能超过 20 个字符'],
    // Dates are also validated if interest is switched off.
    [{ start_date: '2025-01-10', maturity_date: '2025-01-09' }, '到期日期不能早于起息日'],
    [{ start_date: '2025-01-10', maturity_date: '2025-01-10' }, undefined],
    [{ amount: ' ' }, '请输入持有金额'],
    [{ amount: '1,234' }, '请输入有效的数字'],
    [{ amount: '1000000000.01' }, '金额超出合理范围'],
    [{ amount: '1e5' }, '请输入有效的数字'],
    [{ holding_pnl: '1.2.3' }, '请输入有效的数字'],
    [{ quantity: '-10 份' }, '持仓份额不能小于 0'],
  ])('%j: %s', (fields, problem) => {
    hideToast()
    expect(checkCustomAsset(filled(fields), true)).toBe(problem === undefined)
    expect(openLayers.toast?.title).toBe(problem)
  })

  it('sends a foreign amount with its exchange rate', () => {
    const foreign = filled({ original_currency: 'USD', category: '债券类', cumulative_pnl: '3' })
    expect(newCustomAsset(foreign, 'p', 7.1, '2025-01-10')).toMatchObject({
      original_amount: 100,
      original_currency: 'USD',
      exchange_rate: 7.1,
      amount: 710,
      type: 'bond',
      cumulative_pnl_date: '2025-01-10',
    })
  })

  it('omits unchanged amounts, and adds the sign to profits', () => {
    const form = filled({ ...withInterest, holding_pnl: '50', holding_is_loss: true })
    const payload = customAssetChange(form, 'p')
    expect(payload).toMatchObject({
      annual_rate: '0.0125',
      custom_start_date: '2025-01-10',
      manual_holding_pnl_original: -50,
    })
    // Rates keep all decimals, and the form shows them as they were typed.
    expect(customAssetChange({ ...form, annual_rate_display: '1.755' }, 'p').annual_rate).toBe('0.01755')
    expect(editCustomAssetForm({ annual_rate: 0.01755 }).annual_rate_display).toBe('1.755')
    expect(Object.keys(payload)).not.toEqual(expect.arrayContaining(['amount']))
    expect(payload).not.toHaveProperty('cumulative_pnl_original')
    // Renaming the asset doesn't change the date of its manually entered profits.
    expect(customAssetChange({ ...form, name: '新名' }, 'p', form)).not.toHaveProperty(
      'manual_holding_pnl_original',
    )
    expect(customAssetChange({ ...form, holding_is_loss: false }, 'p', form)).toMatchObject({
      manual_holding_pnl_original: 50,
    })
  })

  it('reads old names of classes, and keeps unknown ones', () => {
    const read = (custom_asset_category: string) => editCustomAssetForm({ custom_asset_category }).category
    expect(['货币类', 'equity', '另类投资'].map(read)).toEqual(['现金类', '股票类', '另类投资'])
  })

  it('uses the usual risk of a class until the user chooses one', () => {
    const form = newCustomAssetForm()
    chooseAssetClass(form, '债券类')
    expect(form.risk).toBe('中低风险')
    Object.assign(form, { risk: '高风险', risk_picked: true })
    chooseAssetClass(form, '现金类')
    expect(form.risk).toBe('高风险')
  })
})
