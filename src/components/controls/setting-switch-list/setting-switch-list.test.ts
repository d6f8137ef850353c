import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import SettingSwitchList from './setting-switch-list.vue'
import { readStoredSwitch, type SettingSwitch } from './settingSwitch'

/** The settings in the backend; undefined if requests fail. */
let stored: Record<string, unknown> | undefined
let saveStatus: number
let saved: unknown[]

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  expectConsole('[Write]')
  stored = {}
  saveStatus = 200
  saved = []
  setTransport(async (request) => {
    const respond = (status: number, body: unknown) => new Response(JSON.stringify(body), { status })
    if (request.method === 'POST') {
      const { key, value } = await request.json()
      saved.push({ key, value })
      if (saveStatus !== 200) return respond(saveStatus, { detail: '保存不了' })
      stored = { ...stored, [key]: value }
      return respond(200, {})
    }
    return stored ? respond(200, { settings: stored }) : respond(404, { detail: '读不到' })
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
  hideToast()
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
])('reads a stored %j of a switch that is %s by default as %s', (value, byDefault, expected) => {
  expect(readStoredSwitch(value, byDefault)).toBe(expected)
})

it("shows the stored value, or else this device's, and updates the user store", async () => {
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

it("disables switches that couldn't be loaded until a retry, with their last known value", async () => {
  useUserStore().setDisplayFxPnl(false)
  stored = undefined
  const { list, on, switches } = await show([
    item('fx', { defaultValue: true, storeSetter: 'setDisplayFxPnl' }),
    item('tags', { defaultValue: true }),
  ])
  expect(switches().map((one) => one.attributes('aria-checked'))).toEqual(['false', 'mixed'])
  expect(switches().every((one) => one.attributes('disabled') !== undefined)).toBe(true)
  stored = { fx: true, tags: false }
  await list.get('.retry-row').trigger('click')
  await flushPromises()
  expect(on()).toEqual([true, false])
  expect(list.find('.retry-row').exists()).toBe(false)
})

it('saves a change at once, and undoes it in switch and store if that fails', async () => {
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

it.each([1, 2])(
  'after %i failed changes keeps the stored value, also if it was refetched meanwhile',
  async (flips) => {
    const user = useUserStore()
    user.setDisplayFxPnl(false)
    const waiting: (() => void)[] = []
    setTransport((request) => {
      const status = request.method === 'POST' ? 400 : 200
      const respond = () => new Response(JSON.stringify({ settings: { fx: false } }), { status })
      return new Promise((resolve) => waiting.push(() => resolve(respond())))
    })
    const { on, flip } = await show([item('fx', { defaultValue: true, storeSetter: 'setDisplayFxPnl' })])
    for (let count = 0; count < flips; count++) await flip(0)
    for (const response of waiting) {
      response()
      await flushPromises()
    }
    expect([on()[0], user.displayFxPnl]).toEqual([false, false])
  },
)

it('stores the last of several quick changes', async () => {
  const { on, flip } = await show([item('fx')])
  let release = () => {}
  const posted: unknown[] = []
  setTransport(async (request) => {
    if (request.method !== 'POST') return Response.json({ settings: stored })
    const { key, value } = await request.json()
    posted.push(value)
    await new Promise<void>((resolve) => (release = resolve))
    stored = { [key]: value }
    return Response.json({})
  })
  for (let count = 0; count < 4; count++) await flip(0)
  expect([on()[0], posted]).toEqual([false, [true]])
  release()
  await flushPromises()
  expect([on()[0], posted]).toEqual([false, [true, false]])
  release()
  await flushPromises()
  expect([on()[0], stored]).toEqual([false, { fx: false }])
})

it("a change that fails after signing out doesn't affect the next user", async () => {
  const user = useUserStore()
  user.setAuth('of the first', { id: 'first' })
  const refusals: (() => void)[] = []
  const { flip } = await show([item('hide', { storeSetter: 'setHideAssets' })])
  setTransport(
    () => new Promise((resolve) => refusals.push(() => resolve(new Response('{}', { status: 400 })))),
  )
  await flip(0)
  user.logout()
  user.setAuth('of the next', { id: 'next' })
  user.setHideAssets(true)
  refusals.forEach((refuse) => refuse())
  await flushPromises()
  expect(user.hideAssets).toBe(true)
})

it('sends nothing if the guard refuses, and says why a switch is disabled', async () => {
  const items = [item('single', { enableGuard: async () => false }), item('locked', { title: '单组合模式' })]
  const { list, on, flip } = await show(items, { extraDisabled: { locked: true } })
  await flip(0)
  expect([on()[0], saved]).toEqual([false, []])
  await list.findAll('.switch-row')[1]!.trigger('click')
  expect(openLayers.dialogs[0]).toMatchObject({
    title: '单组合模式',
    content: '当前条件不满足，暂不可开启',
    showCancel: false,
  })
  openLayers.dialogs[0]?.close({ confirm: true, content: '' })
  await list.setProps({ externalValues: { single: true } })
  expect([on()[0], saved]).toEqual([true, []])
})
