import { afterEach, expect, it } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { formValidators } from './formValidators'

afterEach(hideToast)

it.each([
  ['', {}, '金额不能为空'],
  [null, {}, '金额不能为空'],
  ['', { allowEmpty: true }, { isValid: true, message: '' }],
  ['-5', {}, '金额不能小于 0'],
  ['abc', {}, '请输入有效的数字'],
  ['1,234', {}, '请输入有效的数字'],
  ['1.2.3', {}, '请输入有效的数字'],
  [2_000_000_000, {}, '金额超出合理范围'],
  ['9'.repeat(15), {}, '金额超出合理范围'],
  ['12.5元', {}, { isValid: true, message: '', value: 12.5 }],
])('validates an amount of %j with %j: %j', (input, options, expected) => {
  const verdict = typeof expected === 'string' ? { isValid: false, message: expected } : expected
  expect(formValidators.validateAmount(input, options)).toEqual(verdict)
})

it('measures texts without surrounding spaces, and names the invalid field', () => {
  expect(formValidators.checkLength('  ', 1)).toBe(false)
  expect(openLayers.toast).toBeUndefined()
  expect(formValidators.checkLength('  ab  ', 1, 2)).toBe(true)
  formValidators.checkLength('', 1, 20, '资产名称')
  expect(openLayers.toast?.title).toBe('资产名称长度不能少于 1 个字符')
  formValidators.checkLength('x'.repeat(21), 1, 20, '资产名称')
  expect(openLayers.toast?.title).toBe('资产名称长度不能超过 20 个字符')
})
