import { expect, test } from 'vitest'
import { nextTick, reactive } from 'vue'
import { useFormValidation } from './useFormValidation'

test("typing in one invalid field doesn't scroll to another one", async () => {
  const form = reactive({ name: '', amount: '' })
  const { errorOf, showFirstError } = useFormValidation(() => {
    if (!form.name) return { field: 'name', text: '请填写名称' }
    return form.amount ? undefined : { field: 'amount', text: '请填写金额' }
  })
  const errors = () => [errorOf('name'), errorOf('amount')]
  const press = () => {
    const stays = showFirstError()
    return nextTick(() => [stays, ...errors()])
  }
  expect(errors()).toEqual(['', ''])
  expect(await press()).toEqual([true, '请填写名称', ''])
  form.name = '养'
  expect(errors()).toEqual(['', ''])
  expect(await press()).toEqual([true, '', '请填写金额'])
  form.amount = '1'
  expect(await press()).toEqual([false, '', ''])
})
