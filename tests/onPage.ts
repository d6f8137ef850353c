import { mount } from '@vue/test-utils'
import { defineComponent } from 'vue'
import { createPageLife, pageLifeKey } from '@/platform/pageLife'

/** Runs a composable on a page of its own, which the test shows, hides and leaves. */
export function onPage<Result>(setup: () => Result) {
  const life = createPageLife(1, { path: 'test', title: '', load: async () => ({}) }, {})
  let result!: Result
  const host = defineComponent({
    setup() {
      result = setup()
      return () => null
    },
  })
  const page = mount(host, { global: { provide: { [pageLifeKey as symbol]: life } } })
  return { result, show: life.show, hide: life.hide, leave: () => page.unmount() }
}
