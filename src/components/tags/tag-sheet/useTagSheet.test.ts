import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { useQuery } from '@/composables/useQuery'
import { useUserStore } from '@/stores/user'
import { onPage } from '../../../../tests/onPage'
import { useTagSheet } from './useTagSheet'

afterEach(() => useUserStore().logout())

test('after a lost response, the user can change a tag back', async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  let stored: Record<string, string> = { 周期: '长期' }
  const query = (name: string) =>
    useQuery(
      async () => stored,
      () => ({}),
      { name },
    )
  const { result: sheet, leave } = onPage(() =>
    useTagSheet(
      shallowRef<string>(),
      query('types'),
      query('tags'),
      async () => stored,
      (tags) => new Map(Object.entries(tags ?? {})),
    ),
  )
  sheet.open('存款')
  await flushPromises()
  sheet.selection.value = new Map([
    ['周期', '短期'],
    ['用途', '养老'],
  ])
  // Another device adds a tag.
  stored = { ...stored, 风险: '低' }
  stored = Object.fromEntries(await sheet.prepareMerge()())
  expect(stored).toEqual({ 周期: '短期', 用途: '养老', 风险: '低' })

  // The tags are stored, but the response is lost.
  const tags = new Map(sheet.selection.value).set('周期', '长期')
  tags.delete('用途')
  sheet.selection.value = tags
  expect(Object.fromEntries(await sheet.prepareMerge()())).toEqual({ 周期: '长期', 风险: '低' })
  leave()
})
