import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useUserStore } from '@/stores/user'
import { useDesensitize } from './useDesensitize'

beforeEach(() => setActivePinia(createPinia()))

function masks(hideAmounts: boolean, hideNames: boolean) {
  const user = useUserStore()
  user.setHideAssets(hideAmounts)
  user.setUserHideName(hideNames)
  return useDesensitize()
}

test('names stay visible while amounts are', () => {
  const { maskName, maskAmount, maskFormatted } = masks(false, true)
  expect([maskName('招商银行'), maskAmount(5), maskAmount(5, '$', 2, true)]).toEqual([
    '招商银行',
    '5.00',
    '+$5.00',
  ])
  expect(maskFormatted('')).toBe('--')
})

test.each([
  ['张', '*'],
  ['张三', '张*'],
  ['招商银行', '招**行'],
  ['易方达蓝筹', '易方***蓝筹'],
  ['沪深300ETF联接', '沪深***F联接'],
  ['👨‍👩‍👧基金', '👨‍👩‍👧**金'],
  ['', '--'],
])('masks the name %s as %s', (name, masked) => expect(masks(true, true).maskName(name)).toBe(masked))

test.each([
  ['¥1,234.50', '¥****'],
  ['+12.3%', '+****%'],
  ['1.2万', '****'],
  ['-¥50.00', '-¥****'],
  ['HK$1,000', 'HK$****'],
  ['--', '****'],
  ['3 年', '**** 年'],
])('masks the text %s as %s', (text, masked) => expect(masks(true, false).maskFormatted(text)).toBe(masked))

test('masks figures, but keeps texts without digits', () => {
  const texts = ['1.2万', '(+0.41%)', '--', '已回本', '']
  expect(texts.map((text) => masks(true, false).maskFigure(text))).toEqual([
    '****',
    '(+****%)',
    '--',
    '已回本',
    '',
  ])
  expect(texts.map((text) => masks(false, false).maskFigure(text))).toEqual(texts)
})

test('masks codes and signs', () => {
  const { maskCode, maskAmount } = masks(true, true)
  expect(['510300', 'AB', 'A', ''].map(maskCode)).toEqual(['5****0', 'A*', '*', '--'])
  expect([maskAmount('x'), maskAmount('x', '$', 2, true), maskAmount(-5, '$', 2, true)]).toEqual([
    '¥****',
    '--',
    '-$****',
  ])
})
