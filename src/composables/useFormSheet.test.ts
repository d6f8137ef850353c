import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { expectConsole } from '../../tests/expectConsole'
import { onPage } from '../../tests/onPage'
import { useFormSheet } from './useFormSheet'

interface Named {
  id: string
  name: string
  note: string
}

test("if a sheet is reopened for another record during a save, neither record gets the other's data", async () => {
  setActivePinia(createPinia())
  const written: unknown[] = []
  let respond!: (stored: Named) => void
  const { result: sheet } = onPage(() =>
    useFormSheet({
      fill: ({ name, note }: Named) => ({ name, note }),
      latest: () => new Promise<Named>((resolve) => (respond = resolve)),
      mutation: (form, { id }) => ({
        name: '这项',
        draft: form,
        send: async () => void written.push({ id, ...form }),
      }),
      onSaved: () => {},
    }),
  )
  sheet.open({ id: 'a', name: '甲', note: '' })
  sheet.form.name = '甲二'
  const saving = sheet.save()
  await flushPromises()
  sheet.open({ id: 'b', name: '乙', note: '' })
  // Another device has changed the note meanwhile.
  respond({ id: 'a', name: '甲', note: '新' })
  await saving
  expect(written).toEqual([{ id: 'a', name: '甲二', note: '新' }])
  expect([sheet.isOpen, sheet.about, sheet.form]).toEqual([
    true,
    { id: 'b', name: '乙', note: '' },
    { name: '乙', note: '' },
  ])
})

test('says what is missing before requesting the current record', async () => {
  setActivePinia(createPinia())
  const steps: string[] = []
  const { result: sheet } = onPage(() =>
    useFormSheet({
      fill: ({ name }: Named) => ({ name }),
      async latest(record) {
        steps.push('request')
        return record
      },
      mutation: () => void steps.push('请输入名称'),
      onSaved: () => {},
    }),
  )
  sheet.open({ id: 'a', name: '', note: '' })
  await sheet.save()
  expect(steps).toEqual(['请输入名称'])
})

test('a save waits for the response that fills in a default', async () => {
  setActivePinia(createPinia())
  const written: unknown[] = []
  let payer = ''
  let arrive!: () => void
  const arrived = new Promise<void>((resolve) => (arrive = resolve))
  const { result: sheet } = onPage(() =>
    useFormSheet({
      fill: (amount: string) => ({ amount }),
      settled: () => arrived,
      mutation: ({ amount }) => ({ name: '这笔', send: async () => void written.push([amount, payer]) }),
      onSaved: () => {},
    }),
  )
  sheet.open('100')
  const saving = sheet.save()
  await flushPromises()
  expect([sheet.isSaving, written]).toEqual([true, []])
  payer = '现金账户'
  arrive()
  await saving
  expect([sheet.isOpen, written]).toEqual([false, [['100', '现金账户']]])
})

test('after a lost response, a field that the user changes back is saved with its first value', async () => {
  expectConsole('[Write]')
  setActivePinia(createPinia())
  let stored: Named = { id: 'a', name: '甲', note: '' }
  let isResponseLost = true
  const { result: sheet } = onPage(() =>
    useFormSheet({
      fill: ({ name, note }: Named) => ({ name, note }),
      latest: async () => stored,
      mutation: (form) => ({
        name: '这项',
        draft: form,
        async send() {
          stored = { id: 'a', ...form }
          if (isResponseLost) throw { errMsg: 'request:fail' }
        },
      }),
      onSaved: () => {},
    }),
  )
  sheet.open(stored)
  sheet.form.name = '乙'
  const saving = sheet.save()
  await flushPromises()
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await saving
  isResponseLost = false
  // Another device changes the note meanwhile.
  stored = { ...stored, note: '新' }
  sheet.form.name = '甲'
  await sheet.save()
  expect([sheet.isOpen, stored]).toEqual([false, { id: 'a', name: '甲', note: '新' }])
})

test('after a conflict, a reopened sheet keeps the records apart', async () => {
  setActivePinia(createPinia())
  const written: unknown[] = []
  let hasConflict = true
  const { result: sheet } = onPage(() =>
    useFormSheet({
      fill: ({ name, note }: Named) => ({ name, note }),
      latest: async ({ id }) => ({ id, name: id, note: '' }),
      mutation: (form, { id }) => ({
        name: '这项',
        draft: form,
        async send() {
          if (hasConflict) {
            hasConflict = false
            sheet.open({ id: 'b', name: 'b', note: '' })
            sheet.form.note = '乙'
            throw { statusCode: 412 }
          }
          written.push({ id, ...form })
        },
      }),
      onSaved: () => {},
    }),
  )
  sheet.open({ id: 'a', name: 'a', note: '' })
  sheet.form.note = '甲'
  await sheet.save()
  expect(written).toEqual([{ id: 'a', name: 'a', note: '甲' }])
  expect(sheet.form).toEqual({ name: 'b', note: '乙' })
})

test('saves after a conflict, also if the sheet waits for a default', async () => {
  setActivePinia(createPinia())
  let stored: Named = { id: 'a', name: '甲', note: '' }
  let hasConflict = true
  const { result: sheet } = onPage(() =>
    useFormSheet({
      fill: ({ name, note }: Named) => ({ name, note }),
      settled: async () => {},
      latest: async () => stored,
      mutation: (form) => ({
        name: '这项',
        draft: form,
        async send() {
          if (!hasConflict) return void (stored = { id: 'a', ...form })
          hasConflict = false
          // Another device has changed the name meanwhile.
          stored = { ...stored, name: '乙' }
          throw { statusCode: 412 }
        },
      }),
      onSaved: () => {},
    }),
  )
  sheet.open(stored)
  sheet.form.note = '新'
  await sheet.save()
  expect([sheet.isOpen, stored]).toEqual([false, { id: 'a', name: '乙', note: '新' }])
})
