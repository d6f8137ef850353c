// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useUserStore } from '@/stores/user'
import { devicePersister } from './devicePersister'
import { invalidateQueries } from './queryCache'

const copies = devicePersister<string, { name: string }[]>('holdings', { maxCopies: 3 })
const holdings = {
  read: (params: string) => copies.read(params, '/assets/'),
  keep: (params: string, data: { name: string }[]) => copies.keep(params, data, '/assets/'),
}
const list = (length: number) => Array.from({ length }, (_, index) => ({ name: `${index}` }))

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
})

test('stores the last responses, as far as there is room', () => {
  const storedParams = () => ['a', 'b', 'c', 'd'].filter((params) => holdings.read(params))
  for (const params of ['a', 'b', 'c', 'a', 'd']) holdings.keep(params, list(300))
  expect(storedParams()).toEqual(['a', 'c', 'd'])
  holdings.keep('b', list(600))
  expect(storedParams()).toEqual(['b', 'd'])
  holdings.keep('c', list(2000))
  expect(storedParams()).toEqual(['c'])
})

test('a write removes the copies that it makes stale, and no others', () => {
  holdings.keep('a', list(1))
  invalidateQueries('/settings/', { key: 'home_module_order' })
  expect(holdings.read('a')).toHaveLength(1)
  invalidateQueries('/cash/entries')
  expect(holdings.read('a')).toBeUndefined()
})

test('never stores a late response for the next user', () => {
  let write = () => {}
  vi.spyOn(window, 'requestIdleCallback').mockImplementation((work) => ((write = work as () => void), 0))
  holdings.keep('a', list(1))
  useUserStore().setAuth('his token', { id: 'ben' })
  write()
  expect(holdings.read('a')).toBeUndefined()
  vi.restoreAllMocks()
})
