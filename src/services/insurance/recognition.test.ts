// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  isNameDoubtful,
  needsCompletion,
  normalizePolicyDraft,
  recognitionSummary,
  recognizedLines,
  recognizedPolicy,
  recognizedStatus,
  type RecognizedPolicy,
} from './recognition'

const whole = recognizedPolicy({
  draft: {
    name: ' 重疾险 ',
    insurer: '',
    premium_amount: 500,
    premium_frequency: 'monthly',
    coverage_term_type: 'lifetime',
    payment_years: 20,
    currency: 'USD',
  },
  insured_names: [' 张小满', '张小满 ', ''],
  face_amount: 100_000,
})
const broken = recognizedPolicy({ draft: {}, error: '看不清' })

test('a draft keeps the recognised data and adds the required fields', () => {
  expect(normalizePolicyDraft(undefined)).toEqual({
    name: '未命名保单',
    category: 'consumption',
    subject_ids: [],
    source: 'ocr',
  })
  expect(whole.draft).toMatchObject({ name: '重疾险', face_amount: 100_000 })
  expect(whole.draft).not.toHaveProperty('insurer')
  expect(whole.insured).toEqual(['张小满'])
})

test('shows the recognised data of a policy', () => {
  const lines = recognizedLines(whole).map(({ label, text }) => `${label} ${text}`)
  expect(lines).toEqual([
    ...['被保人 张小满（后续可修改）', '险种 ', '保险公司 ', '保单号 ', '月缴保费 $500.00/月'],
    ...['缴费计划 月缴 · 20 年', '已缴期数 ', '下次缴费 ', '保险期间 保终身', '保额 $100,000.00'],
  ])
  const single = recognizedLines({ ...whole, draft: { ...whole.draft, premium_frequency: 'single' } })
  expect(single.find(({ key }) => key === 'premium')).toMatchObject({
    label: '趸缴保费',
    text: '$500.00 趸缴',
  })
  expect(needsCompletion(whole)).toBe(false)
  expect(needsCompletion({ ...whole, insured: [] })).toBe(true)
})

test.each([
  [[], '没有识别到保单', '已勾选 0 张'],
  [[broken, broken], '共 2 张 · 都没认出来', '已勾选 0 张 · 2 张无法导入'],
  [[whole, broken], '已识别 2 张 · 其中 1 张需要补充', '已勾选 1 张 · 1 张无法导入'],
  [
    [{ ...whole, skipped: true }, broken],
    '已识别 2 张 · 没有勾选',
    '已勾选 0 张 · 1 张不导入 · 1 张无法导入',
  ],
  [[whole], '已识别 1 张 · 全部可导入', '已勾选 1 张'],
  [[{ ...broken, manual: true }], '共 1 张 · 都没认出来', '已勾选 1 张'],
] as [RecognizedPolicy[], string, string][])('%#: %s', (found, heading, hint) => {
  expect(recognitionSummary(found)).toMatchObject({ heading, hint })
})

test('a policy can be imported after corrections', () => {
  const tags = [broken, { ...broken, manual: true }, whole, { ...whole, skipped: true }].map(recognizedStatus)
  expect(tags.map(({ tag, tick }) => `${tag} ${tick}`)).toEqual([
    ...['未识别 无法导入', '待补充 将导入', '可导入 将导入', '不导入 不导入'],
  ])
})

test("a name in traditional characters needs a check until it was corrected, and other data doesn't", () => {
  const named = (policy: typeof whole) => ({ ...policy, draft: { ...policy.draft, name: '盈傳儲蓄計劃' } })
  const found = [whole, named(whole), { ...named(whole), manual: true }, named({ ...whole, insured: [] })]
  expect(found.map((policy) => [isNameDoubtful(policy), recognizedStatus(policy).tag])).toEqual([
    [false, '可导入'],
    [true, '可导入'],
    [false, '可导入'],
    [true, '待补充'],
  ])
})
