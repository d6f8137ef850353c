import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, shallowRef } from 'vue'
import BaseSheet from '@/components/controls/base-sheet/base-sheet.vue'
import CenterDialog from '@/components/controls/center-dialog/center-dialog.vue'
import CustomNavbar from '@/components/controls/custom-navbar/custom-navbar.vue'
import { setTransport } from '@/platform/http'
import { expectConsole } from '../../tests/expectConsole'
import { openPage } from '../../tests/openPage'
import { useLeaveLater } from './useLeaveLater'
import { useMutation } from './useMutation'

let app: VueWrapper
beforeEach(() => {
  setActivePinia(createPinia())
  setTransport(() => new Response('{}'))
  expectConsole('[Write]')
})
afterEach(() => {
  app.unmount()
  setTransport()
  vi.useRealTimers()
})

/** A page with fields in its navigation bar, its content, a sheet and a dialog. Another dialog opens later. */
async function openForm(options: Parameters<typeof useMutation>[0]) {
  const asks = shallowRef(false)
  let form!: ReturnType<typeof useMutation>
  let leaveLater!: ReturnType<typeof useLeaveLater>
  const field = (name: string) => h('input', { name })
  const page = defineComponent(() => {
    form = useMutation(options)
    leaveLater = useLeaveLater(500)
    return () => [
      h(CustomNavbar, { title: '目标' }, { right: () => field('bar') }),
      h('main', field('page')),
      h(BaseSheet, { show: true }, () => field('sheet')),
      h(CenterDialog, { show: true, title: '' }, { default: () => field('dialog'), buttons: () => [] }),
      h(BaseSheet, { show: asks.value }, () => field('question')),
    ]
  })
  app = await openPage('subpages/goal-account/edit', page)
  await flushPromises()
  return { asks, form, leaveLater }
}

/** The fields that aren't locked. */
const unlockedFields = () =>
  [...document.querySelectorAll('input')]
    .filter((field) => !field.closest('[inert]'))
    .map(({ name }) => name)
    .sort()
const all = ['bar', 'dialog', 'page', 'sheet']

test.each([
  { how: { single: true }, meanwhile: ['bar', 'question'] },
  { how: { form: true }, meanwhile: ['bar', 'question'] },
  { how: {}, meanwhile: [...all, 'question'].sort() },
])('during a save with $how these fields can be changed: $meanwhile', async ({ how, meanwhile }) => {
  const { asks, form, leaveLater } = await openForm(how)
  expect(unlockedFields()).toEqual(all)
  for (const end of ['refused', 'stored'] as const) {
    let respond!: () => void
    const send = () =>
      new Promise<void>((resolve, reject) => {
        respond = end === 'stored' ? resolve : () => reject(Object.assign(new Error(), { statusCode: 422 }))
      })
    document.querySelector<HTMLElement>('input[name="sheet"]')!.focus()
    const written = form.mutate({ name: '这个目标', send })
    await flushPromises()
    expect(document.activeElement?.closest('[inert]')).toBeNull()
    asks.value = true
    await flushPromises()
    expect(unlockedFields()).toEqual(meanwhile)
    respond()
    expect(Boolean(await written)).toBe(end === 'stored')
    asks.value = false
    await vi.waitFor(() => expect(unlockedFields()).toEqual(all))
  }
  leaveLater(() => {})
  expect(unlockedFields()).toEqual(['bar'])
})
