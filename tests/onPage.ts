import { mount } from '@vue/test-utils'
import { defineComponent } from 'vue'
import { createPageLifecycle, pageLifecycleKey } from '@/platform/pageLifecycle'

/** Runs a composable on a page that the test can show, hide and close. */
export function onPage<Result>(setup: () => Result) {
  const life = createPageLifecycle(1, { path: 'test', title: '', load: async () => ({}) }, {})
  let result!: Result
  const host = defineComponent({
    setup() {
      result = setup()
      return () => null
    },
  })
  const page = mount(host, { global: { provide: { [pageLifecycleKey as symbol]: life } } })
  return { result, show: life.show, hide: life.hide, leave: () => page.unmount() }
}
