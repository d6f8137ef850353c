import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { normalizeVisionItem } from '@/services/imports/visionRows'
import VisionRowEditor from './vision-row-editor.vue'

test('a figure is read as it stands, or refused', async () => {
  setActivePinia(createPinia())
  const row = normalizeVisionItem({ row_index: 0, name: '澜川银行', quantity: 2000, market_value: 19720 })
  const editor = mount(VisionRowEditor, { props: { rows: [row] }, attachTo: document.body })
  ;(editor.vm as unknown as { open: (index: number) => void }).open(0)
  await nextTick()
  const field = document.querySelector<HTMLInputElement>('[role="dialog"] input')!
  const save = async (quantity: string) => {
    field.value = quantity
    field.dispatchEvent(new InputEvent('input', { inputType: 'insertText', data: '5', bubbles: true }))
    await nextTick()
    ;[...document.querySelectorAll('button')]
      .find(({ textContent }) => textContent?.trim() === '保存')
      ?.click()
    await nextTick()
  }
  await save('1,2345')
  expect(editor.emitted('save')).toBeUndefined()
  expect(document.body.textContent).toContain('请输入有效的数字')
  await save('12345')
  expect(editor.emitted('save')).toMatchObject([[{ quantity: 12345, market_value: 19720 }]])
  editor.unmount()
})
