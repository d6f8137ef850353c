// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { useRecentColors } from './useRecentColors'

beforeEach(() => localStorage.clear())

test('a colour in use that no palette has stays on offer, until it is among the recent ones', async () => {
  const color = shallowRef('#123456')
  const { offered, remember } = useRecentColors('recent_tag_colors', ['#ff0000'], () => color.value)
  expect(offered.value).toEqual(['#123456', '#ff0000'])
  color.value = '#ff0000'
  await nextTick()
  expect(offered.value).toEqual(['#123456', '#ff0000'])
  remember('#123456')
  expect(offered.value).toEqual(['#ff0000'])
})
