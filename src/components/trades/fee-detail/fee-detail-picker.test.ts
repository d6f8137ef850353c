import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import FeeDetailPicker from './fee-detail-picker.vue'

afterEach(() => setTransport())

test("refuses an invalid fee, doesn't overwrite settings that couldn't be loaded, and reports a failed save", async () => {
  expectConsole('[pnlColor]', '[Write]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  const stored = { hk_connect: { hidden: ['levy'] }, other: { order: ['a'] } }
  const saved: unknown[] = []
  let canRead = false
  let canSave = false
  setTransport(async (request) => {
    if (request.url.includes('/config/fee-items')) {
      const items = [{ key: 'commission', label: '佣金' }]
      return new Response(JSON.stringify({ scenes: { hk_connect: { buy: items } } }))
    }
    if (request.method === 'POST') {
      if (canSave) saved.push(((await request.json()) as { value: unknown }).value)
      return new Response('{}', { status: canSave ? 200 : 400 })
    }
    return Response.json({ settings: { fee_item_prefs: stored } }, { status: canRead ? 200 : 400 })
  })

  const picker = ref<InstanceType<typeof FeeDetailPicker>>()
  const changes: unknown[] = []
  const place = defineComponent(
    () => () => h(FeeDetailPicker, { ref: picker, onChange: (change) => changes.push(change) }),
  )
  const app = await openPage('subpages/transaction/record/record?assetId=a', place)
  picker.value?.open()
  await flushPromises()

  // An invalid fee mustn't count as 0.
  const commission = document.querySelector<HTMLInputElement>('.entry input')!
  commission.value = '1,2345'
  commission.dispatchEvent(new Event('input'))
  await press('确认')
  expect([openLayers.dialogs.at(-1)?.title, changes]).toEqual(['数字格式有误', []])
  openLayers.dialogs.at(-1)?.close({ confirm: true, content: '' })
  await flushPromises()
  await press('编辑费目')
  for (const ready of [() => {}, () => (canRead = true)]) {
    ready()
    await press('保存')
    await flushPromises()
    expect(openLayers.toast?.title).toBe('保存失败，请重试')
  }
  canSave = true
  await press('保存')
  await flushPromises()
  expect(openLayers.toast?.title).toBe('已保存')
  expect(saved).toMatchObject([{ hk_connect: { hidden: ['levy'] }, other: { order: ['a'] } }])
  app.unmount()
  useUserStore().logout()
})
