import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { h, shallowRef } from 'vue'
import { setTransport } from '@/platform/http'
import { emptyRow, type BackfillRow } from '@/services/bulk/backfill'
import { useUserStore } from '@/stores/user'
import BackfillRowFields from './backfill-row.vue'

test('uses the price of each date, even if two are equal, also after returning to a date', async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  setTransport(async () => Response.json({ has_price: true, original_price: 1.5 }))
  const row = shallowRef(emptyRow(1, '', 'shares'))
  const given = { number: 1, removable: false, asset: { id: 'fund', code: '980301' } }
  const onUpdate = (changed: BackfillRow) => (row.value = changed)
  const shown = mount(() =>
    h(BackfillRowFields, { ...given, modelValue: row.value, 'onUpdate:modelValue': onUpdate }),
  )
  for (const date of ['2026-03-05', '2026-03-06', '2026-03-05']) {
    row.value = { ...row.value, date }
    await flushPromises()
    expect(shown.find('input').element.value).toBe('1.5')
  }
})
