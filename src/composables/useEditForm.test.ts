import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { useUserStore } from '@/stores/user'
import { onPage } from '../../tests/onPage'
import { useEditForm } from './useEditForm'
import { useQuery } from './useQuery'

afterEach(() => useUserStore().logout())

test('a field that the user changes back after a lost response gets its first value again', async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  let stored = { name: '甲', note: '' }
  const { result: edit, leave } = onPage(() =>
    useEditForm(
      useQuery(
        async () => stored,
        () => ({}),
        { name: 'record' },
      ),
      (record) => ({ ...record }),
      { name: '', note: '' },
    ),
  )
  await flushPromises()
  edit.form.value.name = '乙'
  expect(await edit.mergeLatest()).toEqual({ name: '乙', note: '' })
  // The change is stored, but the response is lost. Another device changes the note.
  stored = { name: '乙', note: '新' }
  edit.form.value.name = '甲'
  expect(await edit.mergeLatest()).toEqual({ name: '甲', note: '新' })
  leave()
})
