// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { emitEvent } from '@/platform/events'
import { createPageLifecycle, pageLifecycleKey } from '@/platform/pageLifecycle'
import LayoutHold from './layout-hold.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Opens a page with a waiting card above another one, whose top is at the given height. */
function open(top: number) {
  const life = createPageLifecycle(1, { path: 'test', title: '', load: async () => ({}) }, {})
  const waiting = shallowRef(true)
  const card = () => (waiting.value ? [] : h('p', 'late'))
  const page = mount(
    () => h('main', [h(LayoutHold, { waiting: waiting.value }, card), h('p', { class: 'read' }, 'read')]),
    { global: { provide: { [pageLifecycleKey as symbol]: life } } },
  )
  vi.spyOn(page.get('.read').element, 'getBoundingClientRect').mockReturnValue({ top } as DOMRect)
  async function answerAfter(time: number) {
    vi.advanceTimersByTime(time)
    await nextTick()
    waiting.value = false
    await nextTick()
  }
  return { page, life, answerAfter }
}

test('hides the content below a waiting card, for a limited time', async () => {
  const { page } = open(100)
  expect(page.find('.holds-below').exists()).toBe(true)
  vi.advanceTimersByTime(5000)
  await nextTick()
  expect(page.find('.holds-below').exists()).toBe(false)
})

test.each([
  { when: 'soon', time: 300, top: 100, text: 'lateread' },
  { when: 'late, above what is read', time: 5000, top: 100, text: 'read' },
  { when: 'late, below the screen', time: 5000, top: 9000, text: 'lateread' },
])('handles a card that arrives $when', async ({ time, top, text }) => {
  const { page, life, answerAfter } = open(top)
  await answerAfter(time)
  expect(page.text()).toBe(text)
  life.hide()
  life.show()
  await nextTick()
  expect(page.text()).toBe('lateread')
})

test('keeps waiting for a page that was covered meanwhile, but never hides again what was read', async () => {
  const covered = open(100)
  covered.life.hide()
  vi.advanceTimersByTime(5000)
  covered.life.show()
  await covered.answerAfter(300)
  expect(covered.page.text()).toBe('lateread')

  const { page, life } = open(100)
  vi.advanceTimersByTime(5000)
  life.hide()
  life.show()
  await nextTick()
  expect(page.find('.holds-below').exists()).toBe(false)
})

test('waits again after the user has signed in to an expired session, as the whole page loads again', async () => {
  const { page, life, answerAfter } = open(100)
  vi.advanceTimersByTime(5000)
  emitEvent('auth:logout')
  life.hide()
  vi.advanceTimersByTime(5000)
  life.show()
  await answerAfter(300)
  expect(page.text()).toBe('lateread')
})

test('shows a late card after pull-to-refresh', async () => {
  const { page, life, answerAfter } = open(100)
  await answerAfter(5000)
  life.on.refreshed.forEach((show) => show())
  await nextTick()
  expect(page.text()).toBe('lateread')
})
