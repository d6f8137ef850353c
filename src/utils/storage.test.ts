import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { storageKeys, writeItem } from '@/platform/storage'
import { unsentHomeSettings } from '@/services/home/homeSettings'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../tests/expectConsole'
import { storage } from './storage'

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  expectConsole('[storage]')
})

test("removes stored responses if the storage is full, and a setting that doesn't fit still applies", () => {
  const write = localStorage.setItem.bind(localStorage)
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation((key, value) => {
    if (storageKeys().length >= 3) throw new Error('QuotaExceededError')
    write(key, value)
  })
  writeItem('app_theme', 'dark')
  writeItem('portfolio_list_cache::ann', [])
  writeItem('home_stats_cache::ann', {})
  storage.set('auth_token', 'token')
  expect(storageKeys().sort()).toEqual(['app_theme', 'auth_token'])

  storage.set('install_id', 'id')
  const user = useUserStore()
  user.setHideAssets(true)
  user.setMainCurrency('usd')
  expect([user.hideAssets, user.mainCurrency]).toEqual([true, 'USD'])
  expect(() => storage.set('hide_assets', true)).toThrow('手机存储空间不足')
  full.mockRestore()
})

test("ignores invalid values under the app's keys", () => {
  for (const junk of ['text', 7, ['a'], true]) {
    writeItem('auth_token', typeof junk === 'string' ? { junk } : junk)
    for (const key of ['user_info', 'display_main_currency', 'home_settings_unsent::ann'])
      writeItem(key, junk)
    setActivePinia(createPinia())
    const user = useUserStore()
    expect([junk, user.isLoggedIn, user.userInfo, user.mainCurrency]).toEqual([junk, false, null, 'CNY'])
    expect('home_module_order' in unsentHomeSettings('ann')).toBe(false)
  }
})
