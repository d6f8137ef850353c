import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useBackfillRows } from './useBackfillRows'

const open = () => {
  const scope = effectScope()
  return { list: scope.run(() => useBackfillRows('fund'))!, leave: () => scope.stop() }
}

test('restores unsaved rows, but not those that were being saved when the page was left', async () => {
  setActivePinia(createPinia())
  const { list, leave } = open()
  const [row] = list.rows.value
  list.change({ ...row!, trade: { ...row!.trade, size: '7' } })
  await nextTick()
  leave()
  expect(open().list.rows.value.map(({ trade }) => trade.size)).toEqual(['7'])

  list.removeSaved(new Set([row!.key]))
  await nextTick()
  expect(open().list.rows.value.map(({ trade }) => trade.size)).toEqual([''])
})
