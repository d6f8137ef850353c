import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import LinkedAssetSelector from '@/components/assets/linked-asset-selector/linked-asset-selector.vue'
import { emitEvent } from '@/platform/events'
import { setTransport } from '@/platform/http'
import { setCachedAssets } from '@/services/assets/sharedAssets'
import LinkedAssetPicker from './linked-asset-picker.vue'

const asset = (id: string, amount = 100) => ({ id, name: id, portfolio_id: 'p', is_custom: true, amount })
const answer = (...assets: unknown[]) => new Response(JSON.stringify(assets))

beforeEach(() => setActivePinia(createPinia()))
enableAutoUnmount(afterEach)
afterEach(() => {
  setTransport()
  setCachedAssets([])
})

test('the row names what is chosen now, also when the list comes late', async () => {
  let arrive = () => {}
  setTransport(async () => {
    await new Promise<void>((resolve) => (arrive = resolve))
    return answer(asset('活期备用'), asset('公积金'))
  })
  const row = mount(LinkedAssetSelector, { props: { modelValue: '活期备用' } })
  await flushPromises()
  expect(row.text()).toContain('加载中...')
  await row.setProps({ modelValue: null })
  arrive()
  await flushPromises()
  expect(row.text()).toContain('选择关联资产（可选）')
  await row.setProps({ modelValue: '公积金' })
  expect(row.text()).toContain('公积金')
})

test('a list that can’t be fetched is told as such, and one that is there stays', async () => {
  let isUp = false
  setTransport(async () =>
    isUp ? answer(asset('活期备用'), asset('透支', -5)) : new Response('{}', { status: 400 }),
  )
  document.body.innerHTML = '<div id="app-sheets"></div>'
  const picker = mount(LinkedAssetPicker, { attachTo: document.body })
  const open = async () => {
    ;(picker.vm as unknown as { open(): void }).open()
    await flushPromises()
  }
  const shown = () => document.body.textContent ?? ''
  const button = (text: string) =>
    [...document.querySelectorAll('button')].find((one) => one.textContent?.includes(text))

  await open()
  expect(shown()).toContain('加载失败')
  expect(shown()).not.toContain('暂无可关联')

  isUp = true
  button('重新加载')?.click()
  await flushPromises()
  expect(button('活期备用')?.disabled).toBe(false)
  expect(button('透支')?.disabled).toBe(true)

  isUp = false
  await open()
  expect(shown()).toContain('活期备用')

  emitEvent('auth:logout')
  await flushPromises()
  expect(shown()).not.toContain('活期备用')
})
