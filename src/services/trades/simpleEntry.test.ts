import { expect, test } from 'vitest'
import { simpleAmount, simpleFormOf, simpleProblem, toBackfillItem, type SimpleForm } from './simpleEntry'

const form: SimpleForm = {
  direction: 'buy',
  date: '2026-03-02',
  amount: '100.00',
  price: '',
  quantity: '',
  fee: '',
  remark: '  ',
}
const whole = { price: '1.5', quantity: '100', fee: '5' }

test.each<[Partial<SimpleForm>, number | undefined, string, object]>([
  [{}, undefined, '', { direction: 'buy', tx_date: '2026-03-02', amount: 100 }],
  [{ price: '1.5' }, undefined, '', { direction: 'buy', tx_date: '2026-03-02', amount: 100 }],
  [whole, 155, '', { amount: 155, price: 1.5, quantity: 100, fee: 5 }],
  [{ ...whole, direction: 'sell' }, 150, '', { amount: 150, fee: 5 }],
  [{ ...whole, direction: 'dividend' }, 145, '', { amount: 145, fee: 5 }],
  [{ ...whole, fee: '' }, 150, '', { amount: 150, fee: 0 }],
  [{ amount: '0' }, undefined, '金额需大于 0', {}],
  [{ date: '' }, undefined, '请选择日期', {}],
  [{ amount: '1,234' }, undefined, '请只填写数字', {}],
  [{ remark: ' 工资 ' }, undefined, '', { remark: '工资' }],
])('%o comes to %s', (change, amount, problem, item) => {
  const changed = { ...form, ...change }
  expect([simpleAmount(changed), simpleProblem(changed)]).toEqual([amount, problem])
  expect(toBackfillItem(changed)).toMatchObject(item)
})

test("the form starts with the known values, in the asset's currency", () => {
  const entry = { id: 't', asset_id: 'a', portfolio_id: 'p', type: 'sell', date: '2026-03-02T00:00:00' }
  const known = { amount: 700, original_amount: 100, original_fee: 1.5 }
  expect(simpleFormOf({ ...entry, ...known })).toMatchObject({
    direction: 'sell',
    date: '2026-03-02',
    amount: '100.00',
    price: '',
    fee: '1.50',
  })
  expect(simpleFormOf({ ...entry, date: '' })).toMatchObject({ date: '', amount: '' })
})
