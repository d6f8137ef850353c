import { expect, it } from 'vitest'
import { changeText, emptyValuation, latestChange, toNewValuation, valuationProblem } from './valuations'

it('shows changes with their sign, and masks amounts only', () => {
  const cases: [change: number | null, rate: number | null, short: string, long: string][] = [
    [500, 3.2, '+3.2%', '较上次 +3.2% (+500.00)'],
    [-1234.5, -3.2, '-3.2%', '较上次 -3.2% (-1,234.50)'],
    [-500, null, '-500.00', '较上次 -500.00'],
    [0, 0, '0%', '较上次 0% (0.00)'],
    [null, null, '首次', '首次估值'],
  ]
  for (const [change, change_pct, short, long] of cases) {
    expect(changeText({ change, change_pct }, (text) => text).text).toBe(short)
    expect(latestChange({ change, change_pct }, (text) => text).text).toBe(long)
  }
  expect(latestChange({ change: -500, change_pct: -3.2 }, () => '****')).toEqual({
    text: '较上次 -3.2% (****)',
    tone: 'down',
  })
})

it('accepts 0 as a value, but no invalid text', () => {
  const form = { ...emptyValuation(), name: ' 鸿大城 ', remark: ' ' }
  const problems = ['0', '12.5', '', '-1', '5万', '1,200'].map(
    (value) => valuationProblem({ ...form, value }, true)?.text,
  )
  expect(problems).toEqual([undefined, undefined, ...Array(4).fill('请填写有效估值')])
  expect(valuationProblem({ ...form, name: ' ' }, false)?.field).toBe('name')
  expect(toNewValuation({ ...form, value: '0' })).toEqual({
    name: '鸿大城',
    currency: 'CNY',
    value: 0,
    counts_in_total: false,
    remark: null,
  })
})
