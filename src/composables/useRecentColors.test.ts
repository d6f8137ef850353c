// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { useRecentColors } from './useRecentColors'

beforeEach(() => localStorage.clear())

test('offers the current colour if no palette contains it, until it is a recent one', async () => {
  const color = shallowRef('#123456')
  const { offered, remember } = useRecentColors('recent_tag_colors', ['#ff0000'], () => color.value)
  expect(offered.value).toEqual(['#123456', '#ff0000'])
  color.value = '#ff0000'
  await nextTick()
  expect(offered.value).toEqual(['#123456', '#ff0000'])
  remember('#123456')
  expect(offered.value).toEqual(['#ff0000'])
})
