import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { h, nextTick, shallowRef, type Component, type VNode } from 'vue'
import { dispatchBackPress } from '@/platform/backPress'
import { hideToast, openLayers } from '@/platform/dialogs'
import { useUserStore } from '@/stores/user'
import BaseSheet from './base-sheet/base-sheet.vue'
import ClearableInput from './clearable-input/clearable-input.vue'
import ColorDialog from './color-dialog/color-dialog.vue'
import DatePicker from './date-picker/date-picker.vue'
import DragSortList from './drag-sort-list/drag-sort-list.vue'
import EntryRow from './entry-row/entry-row.vue'
import FormRow from './form-row/form-row.vue'
import PickedValue from './form-row/picked-value.vue'
import FormSheet from './form-sheet/form-sheet.vue'
import MoneyField from './money-field/money-field.vue'
import PromptInput from './prompt-input/prompt-input.vue'

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers({ now: new Date('2025-03-31T09:00:00+08:00') })
})
afterEach(() => {
  vi.useRealTimers()
  hideToast()
  document.body.innerHTML = ''
})

enableAutoUnmount(afterEach)

const show = (control: Component, props: Record<string, unknown> = {}) =>
  mount(control, { props, attachTo: document.body })

const find = (text: string, within = 'button') =>
  [...document.querySelectorAll<HTMLElement>(within)].find((element) => element.textContent?.trim() === text)

async function press(text: string, within?: string) {
  find(text, within)?.click()
  await nextTick()
}

const wheelTexts = () =>
  [...document.querySelectorAll('[role="spinbutton"]')].map((wheel) => wheel.getAttribute('aria-valuetext'))

async function openPicker(props: Record<string, unknown>) {
  const picker = show(DatePicker, props)
  ;(picker.vm as unknown as { open: () => void }).open()
  await nextTick()
  return picker
}

async function turnWheel(wheel: number, key: string) {
  document
    .querySelectorAll('[role="spinbutton"]')
    [wheel]?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  await nextTick()
}

test('masks a stored amount until its field gets the focus, and keeps its value', async () => {
  useUserStore().setHideAssets(true)
  const field = show(MoneyField, { modelValue: '1234.50', stored: true, decimals: 2 })
  const typed = show(MoneyField, { modelValue: '1234.50' })
  const texts = () => [field, typed].map((one) => one.find('input').element.value)
  expect(texts()).toEqual(['****', '1,234.50'])
  await field.find('input').trigger('focusin')
  expect(texts()).toEqual(['1234.50', '1,234.50'])
  await field.find('input').trigger('focusout')
  expect(texts()).toEqual(['1,234.50', '1,234.50'])
  expect(field.emitted('update:modelValue') ?? []).toEqual([])
  await field.setProps({ modelValue: '5' })
  expect(texts()[0]).toBe('5')
  const { element } = typed.find('input')
  element.select()
  await typed.find('input').trigger('focusin')
  expect(element.value.slice(element.selectionStart!, element.selectionEnd!)).toBe('1234.50')
})

test.each([
  [2, '12.5', '12.50'],
  [0, '12', '12'],
  [0, '12.5', '12.5'],
])(
  'rounds to %i decimals, from "%s" to "%s", when the field loses focus',
  async (decimals, modelValue, expected) => {
    const field = show(MoneyField, { modelValue, decimals })
    await field.find('input').trigger('focusin')
    await field.find('input').trigger('focusout')
    expect(field.emitted('update:modelValue')?.at(-1) ?? [modelValue]).toEqual([expected])
  },
)

test.each([
  ['0', '0'],
  ['0', '1.50'],
  ['', '178.56'],
])(
  'keeps "%s" while the field has the focus, and shows %s afterwards if nothing was typed',
  async (modelValue, found) => {
    const field = show(MoneyField, { modelValue })
    const input = field.find('input')
    await input.trigger('focusin')
    await field.setProps({ modelValue: found })
    expect(input.element.value).toBe(modelValue)
    await input.trigger('focusout')
    expect([input.element.value, field.emitted('update:modelValue')]).toEqual([found, undefined])
  },
)

test.each(['0', '0.00'])(
  'a value of %s can be typed over or deleted, and stays deleted',
  async (modelValue) => {
    const field = show(MoneyField, { modelValue })
    const input = field.find('input')
    await input.trigger('focusin')
    const { value, selectionStart, selectionEnd } = input.element
    expect(value.slice(selectionStart!, selectionEnd!)).toBe(modelValue)
    await input.setValue('')
    await input.trigger('focusout')
    expect([input.element.value, field.emitted('update:modelValue')]).toEqual(['', [['']]])
  },
)

test('a calculated value can be deleted and replaced, and returns if nothing was typed', async () => {
  const typed = shallowRef('')
  const onUpdate = (value: string) => (typed.value = value)
  const field = mount(() =>
    h(MoneyField, { modelValue: typed.value || '12.5', 'onUpdate:modelValue': onUpdate }),
  )
  const input = field.find('input')
  await input.trigger('focusin')
  for (const left of ['12.', '1', '']) await input.setValue(left)
  expect(input.element.value).toBe('')
  await input.trigger('focusout')
  expect(input.element.value).toBe('12.5')
})

test.each([
  ['0', '0'],
  ['20', ''],
])('a tap on the value %s selects "%s"', async (modelValue, selected) => {
  const input = show(ClearableInput, { type: 'digit', modelValue }).find('input')
  input.element.setSelectionRange(0, 0)
  await input.trigger('click')
  const { value, selectionStart, selectionEnd } = input.element
  expect(value.slice(selectionStart!, selectionEnd!)).toBe(selected)
})

test.each([
  ['1,2345', '1,2345', '1,2345'],
  ['1,234,567.89', '1,234,567.89', '1234567.89'],
])('%s is %s while it is typed, and %s when complete', async (typed, before, after) => {
  const text = shallowRef('')
  const onUpdate = (value: string) => (text.value = value)
  mount(() => h(MoneyField, { modelValue: text.value, 'onUpdate:modelValue': onUpdate }), {
    attachTo: document.body,
  })
  const input = document.querySelector('input')!
  input.focus()
  for (const data of typed) {
    input.value += data
    input.dispatchEvent(new InputEvent('input', { inputType: 'insertText', data, bubbles: true }))
    await nextTick()
  }
  expect(text.value).toBe(before)
  input.dispatchEvent(new Event('change', { bubbles: true }))
  expect(text.value).toBe(after)
})

test("a tap on a row's label focuses its field", async () => {
  const respond = vi.fn()
  const row = (slot: VNode) =>
    mount(FormRow, { props: { label: '金额' }, slots: { default: () => slot }, attachTo: document.body })
  row(h('input', { id: 'typed' }))
  await press('金额', 'span')
  expect(document.activeElement?.id).toBe('typed')
  document.body.innerHTML = ''
  row(h(PickedValue, { placeholder: '请选择', onClick: respond }))
  await press('金额', 'span')
  expect(respond).toHaveBeenCalledOnce()
})

test('an amount field is named after its row, not after its currency', () => {
  const slots = { default: () => h(MoneyField, { modelValue: '', prefix: '¥' }) }
  const row = mount(FormRow, { props: { label: '金额' }, slots })
  expect(row.get('input').attributes('aria-label')).toBe('金额')
})

describe('date picker', () => {
  it.each([
    ['2024-02-29', '2024年2月29日'],
    ['', '2025年3月31日'],
    ['2024-02-30', '2025年3月31日'],
    ['1999-01-01', '2025年3月31日'],
    ['someday', '2025年3月31日'],
  ])('opened with "%s" shows %s', async (modelValue, expected) => {
    await openPicker({ modelValue })
    expect(wheelTexts().join('')).toBe(expected)
  })

  it('moves the day back in a shorter month, and emits the date as text after the model', async () => {
    const picker = await openPicker({ modelValue: '2025-03-31' })
    await turnWheel(1, 'ArrowUp')
    expect(wheelTexts()).toEqual(['2025年', '2月', '28日'])
    await press('确定')
    expect(picker.emitted('update:modelValue')).toEqual([['2025-02-28']])
    expect(picker.emitted('confirm')).toEqual([['2025-02-28']])
    expect(Object.keys(picker.emitted())).toEqual(['update:modelValue', 'confirm'])
    expect(wheelTexts()).toEqual([])
  })

  it('offers no day outside its limits', async () => {
    const picker = await openPicker({ minDate: '1995-11-20', maxDate: 'today', modelValue: '2024-05-31' })
    expect(find('明天')).toBeUndefined()
    await turnWheel(0, 'End')
    expect(wheelTexts().join('')).toBe('2025年3月31日')
    await turnWheel(1, 'End')
    expect(wheelTexts()[1]).toBe('3月')
    await turnWheel(0, 'Home')
    expect(wheelTexts().join('')).toBe('1995年11月20日')
    await turnWheel(1, 'ArrowUp')
    await turnWheel(2, 'ArrowUp')
    await press('确定')
    expect(picker.emitted('confirm')).toEqual([['1995-11-20']])
  })

  it('offers to clear the date unless it is required', async () => {
    const picker = await openPicker({ minDate: '2025-04-01' })
    expect(wheelTexts().join('')).toBe('2025年4月1日')
    await press('清除日期')
    expect(picker.emitted('confirm')).toEqual([['']])
    await openPicker({ required: true })
    expect(find('清除日期')).toBeUndefined()
    expect(find('昨天')).toBeDefined()
  })
})

it('emits the trimmed text when its sheet closes', async () => {
  const prompt = show(PromptInput, { testId: 'rate', suffix: '%' })
  ;(prompt.vm as unknown as { open: (options: object) => void }).open({ title: '费率', value: '  0.15 ' })
  await nextTick()
  const field = document.querySelector<HTMLInputElement>('[data-testid="rate-field"]')
  expect(field?.maxLength).toBe(140)
  field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  await press('确定')
  vi.advanceTimersByTime(199)
  expect(prompt.emitted('confirm')).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect(prompt.emitted('confirm')).toEqual([['0.15']])
})

it('chooses the typed colour with Enter, unless the key only ends a text composition', async () => {
  document.body.innerHTML = '<div id="app-sheets"></div>'
  const dialog = show(ColorDialog, { show: false, color: '#196bfe' })
  await dialog.setProps({ show: true })
  const pressEnter = (isComposing: boolean) =>
    document
      .querySelector('input')!
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing, cancelable: true }))
  pressEnter(true)
  expect(dialog.emitted('choose')).toBeUndefined()
  pressEnter(false)
  expect(dialog.emitted('choose')).toHaveLength(1)
})

it('the clear button appears with the focus, empties the field and keeps the focus; scrolling clears nothing', async () => {
  const events: string[] = []
  const control = show(ClearableInput, {
    modelValue: '12.5',
    type: 'digit',
    'onUpdate:modelValue': (text: string) => events.push(`model "${text}"`),
    onClear: () => events.push('clear'),
    onInput: (event: Event) => events.push(`input "${(event.target as HTMLInputElement).value}"`),
  })
  const field = control.get('input')
  expect(field.attributes('inputmode')).toBe('decimal')
  expect(control.find('.clear').exists()).toBe(false)
  await field.trigger('focus')
  await field.setValue('12.56')
  for (const event of ['touchstart', 'touchmove', 'touchend']) await control.get('.clear').trigger(event)
  expect(events).toEqual(['model "12.56"', 'input "12.56"'])
  await control.get('.clear').trigger('click')
  await nextTick()
  expect(events).toEqual(['model "12.56"', 'input "12.56"', 'model ""', 'clear', 'input ""'])
  expect(document.activeElement).toBe(field.element)
  await control.setProps({ modelValue: '' })
  expect(control.find('.clear').exists()).toBe(false)
})

describe('# reordering by dragging', () => {
  const items = ['a', 'b', 'c', 'd'].map((name) => ({ id: name, name }))
  const names = (payload: unknown) => (payload as { name: string }[]).map((item) => item.name).join('')

  it.each([
    { from: 0, by: 90, result: 'bcad' },
    { from: 0, by: 999, result: 'bcda' },
    { from: 3, by: -66, result: 'abdc' },
    { from: 2, by: -67, result: 'cabd' },
    { from: 1, by: 21, result: undefined },
  ])('a row $from dragged by $by px gives $result', async ({ from, by, result }) => {
    const list = show(DragSortList as Component, { items })
    const handle = list.findAll('.handle')[from]!
    await handle.trigger('pointerdown', { clientY: 300 })
    await handle.trigger('pointermove', { clientY: 300 + by })
    await handle.trigger('pointerup')
    expect(list.emitted('reorder')?.map(([payload]) => names(payload))).toEqual(result ? [result] : undefined)
    expect(names(items)).toBe('abcd')
  })

  it('ignores a second finger while a row is dragged', async () => {
    const list = show(DragSortList as Component, { items })
    const handle = list.findAll('.handle')[0]!
    const other = list.findAll('.handle')[3]!
    await handle.trigger('pointerdown', { pointerId: 1, clientY: 300 })
    await handle.trigger('pointermove', { pointerId: 1, clientY: 344 })
    for (const type of ['pointerdown', 'pointermove', 'pointerup'])
      await other.trigger(type, { pointerId: 2, clientY: 432 })
    expect(list.emitted('reorder')).toBeUndefined()
    await handle.trigger('pointerup', { pointerId: 1 })
    expect(names(list.emitted('reorder')?.[0]?.[0])).toBe('bacd')
  })

  it('drops a row in its place after the phone was turned, which changes the height of rows', async () => {
    const list = show(DragSortList as Component, { items })
    const handle = list.findAll('.handle')[0]!
    for (const height of [44, 88]) {
      const box = { height } as DOMRect
      vi.spyOn(list.find('[data-row]').element, 'getBoundingClientRect').mockReturnValue(box)
      await handle.trigger('pointerdown', { clientY: 100 })
      await handle.trigger('pointermove', { clientY: 100 + height })
      await handle.trigger('pointerup')
    }
    expect(list.emitted('reorder')?.map(([payload]) => names(payload))).toEqual(['bacd', 'bacd'])
  })

  it('moves a row up with the keyboard again and again', async () => {
    const rows = shallowRef(items)
    const reorder = (moved: typeof items) => (rows.value = moved)
    show(() => h(DragSortList as Component, { items: rows.value, onReorder: reorder }))
    document.querySelectorAll<HTMLElement>('.handle')[2]!.focus()
    for (const order of ['acbd', 'cabd']) {
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp' }))
      await nextTick()
      await nextTick()
      expect(names(rows.value)).toBe(order)
    }
  })

  it.each(['list', 'page'])(
    'scrolls the %s while a row is held at its edge, up to the last row',
    async (scrolled) => {
      const reorder = vi.fn()
      const page = show(() =>
        h('div', { style: 'overflow-y: auto' }, h(DragSortList as Component, { items, onReorder: reorder })),
      )
      const scroller = scrolled === 'list' ? page.get('.drag-sort-list').element : page.element
      const boxes = [
        { element: page.get('[data-row]').element, height: 44 },
        { element: scroller, height: 100 },
      ]
      for (const { element, height } of boxes)
        vi.spyOn(element, 'getBoundingClientRect').mockReturnValue({ top: 100, height } as DOMRect)
      if (scrolled === 'page') vi.spyOn(scroller, 'scrollHeight', 'get').mockReturnValue(500)
      const handle = page.findAll('.handle')[0]!
      await handle.trigger('pointerdown', { clientY: 120 })
      await handle.trigger('pointermove', { clientY: 190 })
      vi.advanceTimersByTime(16 * 3)
      const underway = scroller.scrollTop
      expect(underway).toBeGreaterThan(0)
      expect(underway % 8).toBe(0)
      vi.advanceTimersByTime(16 * 100)
      expect(scroller.scrollTop).toBe(4 * 44 - 100)
      await handle.trigger('pointerup')
      expect(names(reorder.mock.calls[0]?.[0])).toBe('bcda')
    },
  )
})

it('tells a long press from a short tap with two fingers, and from the clicks after it', async () => {
  const row = show(EntryRow, { title: '买入' })
  const cover = row.get('.cover')
  for (const type of ['pointerdown', 'pointerdown', 'pointerup', 'pointerup']) await cover.trigger(type)
  vi.advanceTimersByTime(1000)
  expect(row.emitted('longPress')).toBeUndefined()
  await cover.trigger('pointerdown')
  vi.advanceTimersByTime(1000)
  expect(row.emitted('longPress')).toHaveLength(1)
  // With the keyboard, as not every long press ends with a click; then the click that ends one.
  for (const detail of [0, 1]) {
    await cover.trigger('click', { detail })
    expect(row.emitted('click')).toHaveLength(1)
  }
})

it.each([
  ['touchend', true],
  ['touchcancel', false],
])('a sheet that was dragged down closes after %s: %s', async (end, closes) => {
  const sheet = show(BaseSheet, { show: true, title: '说明' })
  await nextTick()
  await nextTick()
  const panel = document.querySelector<HTMLElement>('[role="dialog"]')!
  const touch = (type: string, clientY: number) =>
    panel.dispatchEvent(Object.assign(new Event(type), { touches: [{ clientX: 50, clientY }] }))
  touch('touchstart', 100)
  touch('touchmove', 110)
  touch('touchmove', 300)
  await nextTick()
  expect(panel.style.transform).toBe('translateY(190px)')
  touch(end, 300)
  await nextTick()
  expect([sheet.emitted('close') !== undefined, panel.style.transform === '']).toEqual([closes, !closes])
})

it("the back key closes a sheet unless it can't be closed", async () => {
  const sheet = show(BaseSheet, { show: true, title: '说明', closable: false })
  await nextTick()
  await nextTick()
  expect(document.activeElement).toBe(document.querySelector('[role="dialog"]'))
  expect(dispatchBackPress(undefined)).toBe(true)
  expect(sheet.emitted('close')).toBeUndefined()
  await sheet.setProps({ closable: true, saving: true })
  // When the save ends, the question closes. Before that, the user may leave nevertheless.
  dispatchBackPress(undefined)
  expect(openLayers.dialogs[0]?.title).toBe('还在保存')
  await sheet.setProps({ saving: false })
  expect([openLayers.dialogs.length, sheet.emitted('close')]).toEqual([0, undefined])
  await sheet.setProps({ saving: true })
  dispatchBackPress(undefined)
  openLayers.dialogs[0]!.close({ confirm: true, content: '' })
  await flushPromises()
  expect(sheet.emitted('update:show')).toEqual([[false]])
  await sheet.setProps({ show: false })
  expect(dispatchBackPress(undefined)).toBe(false)
})

it('focuses and selects an amount with `autofocus` when its sheet opens', async () => {
  const amount = h(MoneyField, { modelValue: '3540000.00', autofocus: true })
  const props = { show: true, title: '更新估值' }
  mount(BaseSheet, { props, slots: { default: () => [h('input'), amount] }, attachTo: document.body })
  await nextTick()
  await nextTick()
  const field = document.activeElement as HTMLInputElement
  expect(field.value.slice(field.selectionStart!, field.selectionEnd!)).toBe('3540000.00')
  document.body.innerHTML = ''
  useUserStore().setHideAssets(true)
  const hidden = h(MoneyField, { modelValue: '3540000.00', autofocus: true, stored: true })
  mount(BaseSheet, { props, slots: { default: () => hidden }, attachTo: document.body })
  await nextTick()
  await nextTick()
  expect(document.querySelector('input')?.value).toBe('****')
})

it.each(['before', 'after'])(
  'returns the focus to the button that opened a menu after a sheet that the menu opened, rendered %s it',
  async (place) => {
    const opened = shallowRef('')
    const sheet = (title: string) =>
      h(BaseSheet, { title, show: opened.value === title }, () => h('button', title))
    const sheets = place === 'before' ? ['表单', '菜单'] : ['菜单', '表单']
    mount(() => [h('button', { id: 'opener' }), ...sheets.map(sheet)], { attachTo: document.body })
    await nextTick()
    document.getElementById('opener')!.focus()
    for (const title of ['菜单', '表单']) {
      opened.value = title
      await nextTick()
      await nextTick()
      find(title)!.focus()
    }
    opened.value = ''
    await nextTick()
    expect(document.activeElement?.id).toBe('opener')
  },
)

it('the sheet that opened last is on top, even if it was rendered first', async () => {
  const first = show(BaseSheet, { show: true, title: '先' })
  const second = show(BaseSheet, { show: false })
  await nextTick()
  await nextTick()
  await first.setProps({ show: false })
  await second.setProps({ show: true, title: '后' })
  await first.setProps({ show: true })
  const levelOf = (title: string) =>
    Number(find(title, 'h2')?.closest<HTMLElement>('.sheet')?.style.zIndex ?? Number.NaN)
  expect(levelOf('先')).toBeGreaterThan(levelOf('后'))
})

test("the enter key doesn't save a form whose button is disabled", async () => {
  const save = vi.fn()
  const view = show(FormSheet as unknown as Component, {
    sheet: { isOpen: true, form: {}, save },
    action: '确认撤销',
    disabled: true,
  })
  await flushPromises()
  const pressEnter = () => document.querySelector('form')?.dispatchEvent(new Event('submit'))
  pressEnter()
  expect(save).not.toHaveBeenCalled()
  await view.setProps({ disabled: false })
  pressEnter()
  expect(save).toHaveBeenCalledOnce()
})
