import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import SettingSwitchList from './setting-switch-list.vue'
import { readStoredSwitch, type SettingSwitch } from './settingSwitch'

/** What the server keeps, by setting; a status stands for a call that fails. */
let stored: Record<string, unknown>
let saveStatus: number
let saved: unknown[]

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  stored = {}
  saveStatus = 200
  saved = []
  setTransport(async (request) => {
    const answer = (status: number, body: unknown) => new Response(JSON.stringify(body), { status })
    if (request.method === 'POST') {
      saved.push(await request.json())
      return answer(saveStatus, saveStatus === 200 ? {} : { detail: '保存不了' })
    }
    const value = stored[new URL(request.url).pathname.split('/').at(-1) ?? '']
    return value === 'gone' ? answer(404, { detail: '读不到' }) : answer(200, { value: value ?? null })
  })
})
afterEach(() => {
  setTransport()
  hideToast()
  vi.restoreAllMocks()
})

const item = (key: string, more: Partial<SettingSwitch> = {}): SettingSwitch => ({
  key,
  settingKey: key,
  icon: 'bell',
  title: key,
  ...more,
})

async function show(items: SettingSwitch[], props: object = {}) {
  const list = mount(SettingSwitchList, { props: { items, ...props } })
  await flushPromises()
  const switches = () => list.findAll('[role="switch"]')
  return {
    list,
    switches,
    on: () => switches().map((one) => one.attributes('aria-checked') === 'true'),
    async flip(index: number) {
      await switches()[index]!.trigger('click')
      await flushPromises()
    },
  }
}

it.each([
  [null, true, undefined],
  [undefined, false, undefined],
  ['false', true, false],
  [false, false, false],
  [0, true, true],
  ['', true, true],
  [0, false, false],
  ['', false, false],
  ['yes', false, true],
])('a stored %j of a switch that is %s by default reads as %s', (value, byDefault, wanted) => {
  expect(readStoredSwitch(value, byDefault)).toBe(wanted)
})

it('shows what is stored, else what the device knows, and tells the store', async () => {
  const user = useUserStore()
  user.setHideAssets(true)
  stored = { fx: 'false' }
  const { on } = await show([
    item('fx', { defaultValue: true, storeSetter: 'setDisplayFxPnl' }),
    item('hide', { fallbackKey: 'userHideAssets', storeSetter: 'setHideAssets' }),
    item('notice', { defaultValue: true }),
  ])
  expect(on()).toEqual([false, true, true])
  expect(user.displayFxPnl).toBe(false)
})

it('a failed read leaves the other switches true, and its own as last known, until another try', async () => {
  useUserStore().setDisplayFxPnl(false)
  stored = { fx: 'gone', tags: false }
  const { list, on, switches } = await show([
    item('fx', { defaultValue: true, storeSetter: 'setDisplayFxPnl' }),
    item('tags', { defaultValue: true }),
  ])
  expect(on()).toEqual([false, false])
  expect(switches().map((one) => one.attributes('disabled') !== undefined)).toEqual([true, false])
  stored = { fx: true }
  await list.get('.retry').trigger('click')
  await flushPromises()
  expect(on()).toEqual([true, false])
  expect(list.find('.retry').exists()).toBe(false)
})

it('saves a flip at once, and takes it back in switch and store when that fails', async () => {
  const onChanged = vi.fn()
  const user = useUserStore()
  const { on, flip } = await show([item('fx', { storeSetter: 'setDisplayFxPnl', onChanged })])
  await flip(0)
  expect(saved).toEqual([{ key: 'fx', value: true }])
  expect([on()[0], user.displayFxPnl, openLayers.toast?.title]).toEqual([true, true, '已开启'])
  saveStatus = 400
  await flip(0)
  expect([on()[0], user.displayFxPnl, openLayers.toast?.title]).toEqual([true, true, '保存不了'])
  expect(onChanged.mock.calls).toEqual([[true]])
})

it.each([1, 2])('%i flips that fail leave what is stored, also when it was read meanwhile', async (flips) => {
  const user = useUserStore()
  user.setDisplayFxPnl(false)
  const waiting: (() => void)[] = []
  setTransport((request) => {
    const status = request.method === 'POST' ? 400 : 200
    const answer = () => new Response(JSON.stringify({ value: false }), { status })
    return new Promise((resolve) => waiting.push(() => resolve(answer())))
  })
  const { on, flip } = await show([item('fx', { defaultValue: true, storeSetter: 'setDisplayFxPnl' })])
  for (let count = 0; count < flips; count++) await flip(0)
  for (const answer of waiting) {
    answer()
    await flushPromises()
  }
  expect([on()[0], user.displayFxPnl]).toEqual([false, false])
})

it('a flip that fails after its user has gone changes nothing for the next', async () => {
  const user = useUserStore()
  user.setAuth('of the first', { id: 'first' })
  let refuse = () => {}
  const { flip } = await show([item('hide', { storeSetter: 'setHideAssets' })])
  setTransport(() => new Promise((resolve) => (refuse = () => resolve(new Response('{}', { status: 400 })))))
  await flip(0)
  user.logout()
  user.setAuth('of the next', { id: 'next' })
  user.setHideAssets(true)
  refuse()
  await flushPromises()
  expect(user.hideAssets).toBe(true)
})

it('a refused guard sends nothing, and a locked row says why', async () => {
  const items = [item('single', { enableGuard: async () => false }), item('locked', { title: '单组合模式' })]
  const { list, on, flip } = await show(items, { extraDisabled: { locked: true } })
  await flip(0)
  expect([on()[0], saved]).toEqual([false, []])
  await list.findAll('.row')[1]!.trigger('click')
  expect(openLayers.dialogs[0]).toMatchObject({
    title: '单组合模式',
    content: '当前条件不满足，暂不可开启',
    showCancel: false,
  })
  openLayers.dialogs[0]?.close({ confirm: true, content: '' })
  await list.setProps({ externalValues: { single: true } })
  expect([on()[0], saved]).toEqual([true, []])
})
