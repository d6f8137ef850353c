// @vitest-environment node
import { expect, test } from 'vitest'
import type { PlacedText } from '../../pictures/placedText'
import { readPolicyTexts } from './policyTexts'

/** Builds the texts of a picture from rows of texts. */
const picture = (rows: string[][]): PlacedText[] =>
  rows.flatMap((row, line) =>
    row.map((text, column) => ({
      text,
      box: { x: 40 + column * 360, y: 60 + line * 60 + column * 4, width: text.length * 24, height: 28 },
    })),
  )

test("reads a policy's own page with labels on the left and values on the right", () => {
  const page = picture([
    ['保单详情'],
    ['安心终身重大疾病保险'],
    ['远岸人寿保险股份有限公司'],
    ['保险合同号码', 'P2023 0105 8841'],
    ['投保人', '李四'],
    ['被保险人', '张小满'],
    ['基本保险金额', '50万元'],
    ['下载保险单'],
    ['申请纸质保险单'],
    ['保险期间', '终身'],
    ['合同生效日', '2023年1月5日'],
    ['交费方式', '年交'],
    ['交费期间', '20年'],
    ['每期保险费', '¥8,640.00'],
    ['已交期数', '4期'],
    ['下次交费日', '2027-01-05'],
  ])
  expect(readPolicyTexts([page])).toEqual([
    {
      draft: {
        name: '安心终身重大疾病保险',
        policy_type: 'ci',
        category: 'consumption',
        insurer: '远岸人寿保险股份有限公司',
        policy_no: 'P202301058841',
        face_amount: 500_000,
        premium_amount: 8640,
        premium_frequency: 'yearly',
        payment_years: 20,
        paid_periods: 4,
        next_payment_date: '2027-01-05',
        effective_date: '2023-01-05',
        coverage_term_type: 'lifetime',
      },
      insured_names: ['张小满'],
      subject_kind: 'person',
    },
  ])
})

test('reads a list of policies, each below its name, with label and value in one text', () => {
  const list = picture([
    ['我的保单', '共2份'],
    ['家庭百万医疗险', '保障中'],
    ['被保险人：张小满、李四'],
    ['保障期间：2026.01.16 至 2027.01.15'],
    ['年缴保费：1266元'],
    ['海外教育年金保险', '保障中'],
    ['被保人：小小'],
    ['保障期限：至25周岁'],
    ['月交保费：US$ 250.00'],
    ['现金价值：1.2万美元'],
  ])
  const [medical, education, ...more] = readPolicyTexts([list])
  expect(more).toEqual([])
  expect(medical).toMatchObject({
    draft: {
      name: '家庭百万医疗险',
      policy_type: 'medical',
      premium_amount: 1266,
      premium_frequency: 'yearly',
      effective_date: '2026-01-16',
      coverage_end_date: '2027-01-15',
      coverage_term_type: 'fixed',
    },
    insured_names: ['张小满', '李四'],
  })
  expect(education).toMatchObject({
    draft: {
      name: '海外教育年金保险',
      category: 'savings',
      premium_amount: 250,
      premium_frequency: 'monthly',
      currency: 'USD',
      coverage_end_age: 25,
      cash_value: 12_000,
    },
  })
})

test('reads values below their labels, and identifies an insured car by its plate', () => {
  const paper = picture([
    ['机动车商业保险'],
    ['号牌号码', '保险单号'],
    ['沪A·D2068', 'PDAA2026-31000'],
    ['保险期间'],
    ['自2026年10月12日零时起至2027年10月11日24时止'],
    ['保险费合计', '4,380.00'],
  ])
  expect(readPolicyTexts([paper])).toMatchObject([
    {
      draft: {
        policy_type: 'vehicle',
        policy_no: 'PDAA2026-31000',
        premium_amount: 4380,
        effective_date: '2026-10-12',
        coverage_end_date: '2027-10-11',
      },
      insured_names: ['沪A·D2068'],
      subject_kind: 'vehicle',
    },
  ])
})

test('reads the covers of a policy as parts of it, and their total cost as its premium', () => {
  const policyTable = (...rows: string[][]) =>
    picture([['险种名称', '保险金额', '保险费'], ...rows, ['保费合计', '3,000.00元']])
  const car = [
    ...picture([['机动车商业保险'], ['保单号', 'CAR-20261']]),
    ...policyTable(['机动车损失保险', '186,400', '1,800']),
  ]
  const life = policyTable(['福泽终身寿险', '600,000', '2,800'], ['附加豁免保险', '2,800', '200'])
  const moveLaterDown = (texts: PlacedText[]) =>
    texts.map(({ text, box }, index) => ({ text, box: { ...box, y: box.y + (index > 2 ? 200 : 0) } }))
  expect(readPolicyTexts([moveLaterDown(car)])).toMatchObject([
    { draft: { name: '机动车商业保险', policy_type: 'vehicle', premium_amount: 3000 } },
  ])
  expect(readPolicyTexts([moveLaterDown(car)])[0]!.draft).not.toHaveProperty('face_amount')
  expect(readPolicyTexts([life])).toMatchObject([
    { draft: { name: '福泽终身寿险', face_amount: 600_000, premium_amount: 3000 } },
  ])
})

test.each([
  [
    [
      '守護危疾保障計劃',
      '保單號碼|L88-1209',
      '受保人|陳志明',
      '保金额|HK$800,000',
      '每月保費|HK$1,350.00',
      '下期費日|2027年1月1日',
    ],
    { name: '守護危疾保障計劃', policy_type: 'ci', premium_frequency: 'monthly', currency: 'HKD' },
    '陳志明',
  ],
  [
    [
      'Lifetime Protector Plan',
      'Policy number|L88-1209',
      'Insured|Grace Tan',
      'Sum insured|HKD 800,000',
      'Monthly premium|HKD 1,350.00',
      'Next premium due|2027-01-01',
    ],
    { name: 'Lifetime Protector Plan', premium_frequency: 'monthly', currency: 'HKD' },
    'Grace Tan',
  ],
])('reads a policy with other characters: %s', (lines, draft, insured) => {
  const known = {
    policy_no: 'L88-1209',
    face_amount: 800_000,
    premium_amount: 1350,
    next_payment_date: '2027-01-01',
  }
  expect(readPolicyTexts([picture(lines.map((line) => line.split('|')))])).toMatchObject([
    { draft: { ...known, ...draft }, insured_names: [insured] },
  ])
})

test.each([
  ['陆佰陆拾伍元整', 665],
  ['陆佰陆拾伍元伍角捌分', 665.58],
])('reads a car insurance whose name, premium (%s) and cover are in whole sentences', (inWords, premium) => {
  const paper = picture([
    ['机动车交通事故责任强制保险单（电子保单）'],
    ['保险单号：PDZA202631000'],
    ['号牌号码', '沪A12345'],
    ['死亡伤残赔偿限额', '180000元'],
    [`保险费合计（人民币大写）：${inWords}`, `（¥：${premium}元）其中救助基金（1.00%）¥：6.27元`],
    ['保险期间自2026年01月10日00时00分起至2027年01月09日24时00分止'],
  ])
  expect(readPolicyTexts([paper])).toMatchObject([
    {
      draft: {
        name: '机动车交通事故责任强制保险',
        premium_amount: premium,
        effective_date: '2026-01-10',
        coverage_end_date: '2027-01-09',
      },
      insured_names: ['沪A12345'],
    },
  ])
})

test('takes no number below an amount in words for the amount', () => {
  const policy = picture([['安心医疗险'], ['保单号：A12345'], ['保险费：陆佰陆拾伍元整'], ['客服电话 95500']])
  expect(readPolicyTexts([policy])[0]?.draft).not.toHaveProperty('premium_amount')
})

test.each([
  '保险期间：至2054年03月04日',
  '保障期限|至2054-03-04',
  '保障期限|30年（至2054-03-04）',
  '保障期至：2054.3.4',
  '保障至2054年3月4日',
  '保险期间至2054年3月4日',
])('reads "%s" as the end of the cover', (line) => {
  const policy = picture([['福佑年金保险'], ['合同生效日：2024年3月5日'], line.split('|')])
  expect(readPolicyTexts([policy])[0]?.draft).toMatchObject({
    effective_date: '2024-03-05',
    coverage_term_type: 'fixed',
    coverage_end_date: '2054-03-04',
  })
})

test.each([
  ['保费', '首月0元，次月起每月32.50元'],
  ['每月保费：首月0.6元 次月起32.50元'],
  ['保费', '首月1元，第2月起每月32.50元'],
])('reads the premium after a reduced first month: %s %s', (...line) => {
  const policy = picture([['家庭百万医疗险'], ['被保险人：张小满'], line])
  expect(readPolicyTexts([policy])[0]?.draft).toMatchObject({
    premium_amount: 32.5,
    premium_frequency: 'monthly',
  })
})

test.each([
  [['保费', '首期1200元（2026-05-01）']],
  [['保费', '首期1200元，共20期，总保费24000元']],
  [['保费自2027年1月5日起扣缴'], ['保费', '1200元']],
])('reads no year or number of periods as the premium: %j', (...lines) => {
  const policy = picture([['安心医疗险'], ['被保险人：张小满'], ...lines])
  expect(readPolicyTexts([policy])[0]?.draft).toMatchObject({ premium_amount: 1200 })
})

test('reads no year as the number of years in which premiums are paid', () => {
  const policy = picture([['安心医疗险'], ['被保险人：张小满'], ['缴费期限：至2043年1月5日']])
  expect(readPolicyTexts([policy])[0]?.draft.payment_years).toBeUndefined()
})

test('reads labels and values that wrap in narrow table cells', () => {
  const at = (text: string, x: number, y: number, width: number, height: number) => ({
    text,
    box: { x, y, width, height },
  })
  const table = [
    at('机动车商业保险保险单', 170, 15, 441, 35),
    ...[at('保险单', 31, 196, 111, 36), at('号', 20, 234, 69, 55), at('PDAA2026', 166, 225, 306, 27)],
    ...[at('保险期', 32, 575, 109, 35), at('间', 21, 613, 67, 51)],
    ...[at('自2026年10月12日零时起至2027年10月', 169, 578, 558, 28), at('11日二十四时止', 164, 624, 231, 28)],
    ...[
      at('保险费', 31, 700, 111, 36),
      at('合计', 28, 743, 86, 43),
      at('人民币4，380.00元', 167, 729, 261, 28),
    ],
  ]
  expect(readPolicyTexts([table])[0]?.draft).toMatchObject({
    name: '机动车商业保险',
    policy_no: 'PDAA2026',
    premium_amount: 4380,
    effective_date: '2026-10-12',
    coverage_end_date: '2027-10-11',
  })
})

test('combines two pictures of one policy, and reports pictures without a policy', () => {
  const first = picture([['终身寿险'], ['保单号：A12345'], ['保险期间：终身']])
  const second = picture([['终身寿险'], ['保单号：A12345'], ['年交保费：5000元']])
  const holdings = picture([['我的持仓'], ['澜石大盘300', '12,345.00'], ['持有收益', '+120.00']])
  expect(readPolicyTexts([first, holdings, second])).toMatchObject([
    { draft: { coverage_term_type: 'lifetime', premium_amount: 5000 } },
    { draft: {}, error: expect.stringContaining('没有认出保单信息') },
  ])
})
