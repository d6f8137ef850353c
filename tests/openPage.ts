import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, nextTick, type Component } from 'vue'
import App from '@/App.vue'
import { memoryHistory } from '@/platform/pageHistory'
import { installPages, openFirstPage, topPage } from '@/platform/pages'
import { routes } from '@/routes'

const blank = defineComponent({ render: () => null })

interface Around {
  attached?: boolean
  /** Further pages that the test opens, by path. */
  others?: Record<string, Component>
}

/**
 * Opens a page in the complete app; all other pages are empty. Attaches the app to the document, which sheets and
 * dialogs need. Web frames can't load in tests.
 */
export async function openPage(
  address: string,
  component: Component,
  { attached = true, others = {} }: Around = {},
) {
  const [path = ''] = address.split('?')
  const known = routes.map((route) => ({
    ...route,
    load: async () => (route.path === path ? component : (others[route.path] ?? blank)),
  }))
  installPages({ routes: known, history: memoryHistory(address) })
  await openFirstPage(path)
  const app = mount(App, { attachTo: attached ? document.body : undefined })
  await flushPromises()
  return app
}

/** The path and query of the page on top. */
export function currentLocation() {
  const { route, query } = topPage.value ?? {}
  return { path: route?.path, query }
}

/** Taps the button with this text anywhere in the document, because sheets and dialogs are outside of their page. */
export async function press(text: string): Promise<void> {
  const found = [...document.querySelectorAll<HTMLElement>('button, label')].filter((element) =>
    (element.getAttribute('aria-label') ?? element.textContent)?.includes(text),
  )
  const target = found.at(-1)
  if (!target) throw new Error(`There is no "${text}" to press`)
  target.click()
  await flushPromises()
}

/** Pulls the page down to refresh it. */
export async function pullDown(): Promise<void> {
  const scroller = document.querySelector('.page-scroller')!
  for (const [type, clientY] of [
    ['touchstart', 100],
    ['touchmove', 300],
    ['touchend', 300],
  ] as const) {
    scroller.dispatchEvent(Object.assign(new Event(type), { touches: [{ clientX: 50, clientY }] }))
  }
  await nextTick()
}
