import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, nextTick, type Component } from 'vue'
import App from '@/App.vue'
import { memoryHistory } from '@/platform/pageHistory'
import { installPages, openFirstPage, topPage } from '@/platform/pages'
import { routes } from '@/routes'

const blank = defineComponent({ render: () => null })

interface Around {
  attached?: boolean
  /** Pages that this one leads to, by their paths. */
  others?: Record<string, Component>
}

/**
 * Opens one page inside the whole app; every other page is blank, but can be gone to.
 * Sheets and dialogs need a place in the document; frames of web pages can't load there.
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

/** The page on top, with its query. */
export function currentLocation() {
  const { route, query } = topPage.value ?? {}
  return { path: route?.path, query }
}

/** The button whose text this is, wherever it stands: sheets and dialogs lie outside of their page. */
export async function press(text: string): Promise<void> {
  const found = [...document.querySelectorAll<HTMLElement>('button, label')].filter((element) =>
    (element.getAttribute('aria-label') ?? element.textContent)?.includes(text),
  )
  const target = found.at(-1)
  if (!target) throw new Error(`There is no "${text}" to press`)
  target.click()
  await flushPromises()
}

/** What a finger does that pulls the page down and lets go. */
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
