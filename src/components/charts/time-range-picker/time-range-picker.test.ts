import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import TimeRangePicker from './time-range-picker.vue'

test('only emits a range that differs from the current one', async () => {
  const picker = mount(TimeRangePicker, { props: { modelValue: '3m' } })
  const tab = (label: string) => picker.findAll('[role=tab]').find((one) => one.text() === label)
  expect(picker.get('[aria-selected=true]').text()).toBe('近3月')
  await tab('近3月')?.trigger('click')
  expect(picker.emitted()).not.toHaveProperty('change')
  await tab('近1年')?.trigger('click')
  expect(picker.emitted('update:modelValue')).toEqual([['1y']])
  expect(picker.emitted('change')).toEqual([['1y']])
})
