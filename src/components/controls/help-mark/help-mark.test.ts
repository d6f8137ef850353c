// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import HelpMark from './help-mark.vue'

test("takes the margins of the parent's styles, also with an explanation", async () => {
  const help = { title: '收益口径', lines: ['按**净值**计算'] }
  const Title = defineComponent({
    // The attribute of the parent's scoped styles.
    __scopeId: 'data-v-title',
    render: () => h(HelpMark, { about: '收益', help }),
  })
  const title = mount(Title, { attachTo: document.body, global: { plugins: [createPinia()] } })
  expect(title.get('button').attributes()).toHaveProperty('data-v-title')
  await title.get('button').trigger('click')
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('按净值计算')
  title.unmount()
})
