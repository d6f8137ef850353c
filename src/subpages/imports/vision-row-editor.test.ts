import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import {
  applyPickedAsset,
  fillByPrice,
  normalizeVisionItem,
  type VisionImportItem,
} from '@/services/imports/visionRows'
import { useUserStore } from '@/stores/user'
import VisionRowEditor from './vision-row-editor.vue'

enableAutoUnmount(afterEach)

const row = normalizeVisionItem({ row_index: 0, name: '澜川银行', quantity: 2000, market_value: 19720 })

async function open(opened = row) {
  setActivePinia(createPinia())
  const editor = mount(VisionRowEditor, { props: { rows: [opened] }, attachTo: document.body })
  ;(editor.vm as unknown as { open: (index: number) => void }).open(0)
  await nextTick()
  return editor
}

const fields = () => [...document.querySelectorAll<HTMLInputElement>('[role="dialog"] input')]

async function type(text: string, place = 0) {
  const field = fields()[place]
  field!.value = text
  field!.dispatchEvent(new InputEvent('input', { inputType: 'insertText', data: '5', bubbles: true }))
  await nextTick()
}

async function save() {
  ;[...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === '保存')?.click()
  await nextTick()
}

test('masks the figures if the user hides amounts', async () => {
  await open()
  useUserStore().setHideAssets(true)
  await nextTick()
  expect(fields().map(({ value }) => value)).toEqual(['****', '', '****', '', ''])
  useUserStore().setHideAssets(false)
})

test('reads a typed number unchanged, or refuses it', async () => {
  const editor = await open()
  await type('1,2345')
  await save()
  expect(editor.emitted('save')).toBeUndefined()
  expect(document.body.textContent).toContain('请输入有效的数字')
  await type('12345')
  await save()
  expect(editor.emitted('save')).toMatchObject([[{ quantity: 12345, market_value: 19720 }]])
})

test.each([
  ['the value', 2, '1000', { quantity: 200, market_value: 500, quantity_derived: true }],
  ['the quantity', 0, '400', { quantity: 200, market_value: 500 }],
])('calculates the other figure again when the user corrects %s', async (_, field, text, figures) => {
  const fund = { system_asset_id: 'a-980101', asset_type: 'fund', derived_nav: 2.5 }
  const editor = await open({ ...row, ...fund, ...figures })
  await type(text, field)
  await save()
  const [[saved]] = editor.emitted('save') as [[VisionImportItem]]
  expect(fillByPrice(saved, 2.5)).toMatchObject({ quantity: 400, market_value: 1000 })
})

test('still marks a quantity as calculated after only the cost was typed', async () => {
  const editor = await open({ ...row, quantity_derived: true, derived_nav: 9.86 })
  await type('9.5', 1)
  await save()
  const calculated = { quantity: 2000, quantity_derived: true, derived_nav: 9.86 }
  expect(editor.emitted('save')).toMatchObject([[{ cost_price: 9.5, ...calculated }]])
})

test.each([
  ['CNY', '9.5'],
  ['HKD', '8.512'],
])(
  'keeps typed values when figures in %s arrive, except for amounts in another currency',
  async (currency, cost) => {
    const editor = await open()
    await type('456.5')
    await type('9.5', 1)
    const found = { quantity: 706.5, cost_price: 8.512, market_value: 20000 }
    await editor.setProps({ rows: [{ ...row, ...found, currency }] })
    expect(fields().map(({ value }) => value)).toEqual(['456.5', cost, '20,000', '', ''])
  },
)

test('keeps typed figures when another asset is chosen before saving', async () => {
  const editor = await open({ ...row, quantity_derived: true, derived_nav: 9.86 })
  await type('2500')
  await type('20000', 2)
  document.querySelector<HTMLElement>('[role="dialog"] .picked-value')?.click()
  await nextTick()
  const [[typed]] = editor.emitted('match') as [[VisionImportItem]]
  const share = { id: 'hk-09801', name: '潮声互联', code: '09801', type: 'stock_hk', market: '港股' }
  expect(applyPickedAsset(typed, share)).toMatchObject({ quantity: 2500, market_value: 20000, amount: 20000 })
})
