import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { setBuyEntryMode } from '@/services/trades/buyEntryMode'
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
  setBuyEntryMode('amount')
  const restored = open().list
  expect(restored.rows.value.map(({ trade }) => trade.size)).toEqual(['7'])
  // The row still has a quantity, although purchases are now typed by amount elsewhere.
  expect(restored.mode.value).toBe('shares')

  list.removeSaved(new Set([row!.key]))
  await nextTick()
  expect(open().list.rows.value.map(({ trade }) => trade.size)).toEqual([''])
})
