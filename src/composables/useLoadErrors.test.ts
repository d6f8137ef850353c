// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { groupLoadErrors, showLoadErrorsSeparately, useLoadError } from './useLoadErrors'

test('shows one message and retry for several failures, except for sheets above the page', async () => {
  const retry = vi.fn()
  const Failure = defineComponent(() => {
    const isShownByPage = useLoadError(() => retry())
    return () => h('i', isShownByPage.value ? 'silent' : 'told')
  })
  const Sheet = defineComponent(() => (showLoadErrorsSeparately(), () => h(Failure)))
  const Page = defineComponent({
    props: { failures: { type: Number, required: true } },
    setup(props) {
      const { hasSeveral, retryAll } = groupLoadErrors()
      const parts = () => Array.from({ length: props.failures }, () => h(Failure))
      return () => [hasSeveral.value && h('button', { onClick: retryAll }), ...parts(), h(Sheet)]
    },
  })
  const page = mount(Page, { props: { failures: 1 } })
  const words = () => page.findAll('i').map((each) => each.text())
  await nextTick()
  expect([words(), page.find('button').exists()]).toEqual([['told', 'told'], false])
  await page.setProps({ failures: 2 })
  await nextTick()
  expect(words()).toEqual(['silent', 'silent', 'told'])
  await page.find('button').trigger('click')
  expect(retry).toHaveBeenCalledTimes(2)
})
