import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { expectConsole } from '../../tests/expectConsole'
import { browserHost } from './browserHost'
import { hideLoading, openLayers, showActionSheet, showDialog, showLoading, showToast } from './dialogs'
import { emitEvent, onEvent } from './events'
import { readFile, storeFile } from './files'
import { httpRequest, observeHttp, setTransport, uploadFile } from './http'
import { nativeHost } from './nativeHost'
import { readItem, removeItem, storageKeys, writeItem } from './storage'

afterEach(() => {
  setTransport()
  vi.useRealTimers()
})

test('stored values keep their type, and a missing key has none', () => {
  for (const value of [false, 0, '', 'text', '12', null, { a: [1] }]) {
    writeItem('key', value)
    expect(readItem('key')).toEqual(value)
  }
  expect(storageKeys()).toEqual(['key'])
  removeItem('key')
  expect(readItem('key')).toBeUndefined()
})

test('events reach all listeners, also if one throws, until their component is unmounted', () => {
  const events: string[] = []
  expectConsole('[Events]')
  const component = effectScope()
  const stopFirst = onEvent('auth:logout', () => {
    throw new Error('listener')
  })
  component.run(() => onEvent('auth:logout', () => events.push('component')))
  const stopLast = onEvent('auth:logout', () => events.push('last'))
  emitEvent('auth:logout')
  expect(events).toEqual(['component', 'last'])
  component.stop()
  emitEvent('auth:logout')
  expect(events).toEqual(['component', 'last', 'last'])
  stopFirst()
  stopLast()
})

test('resolves with any status, and only rejects without a response', async () => {
  const seen: unknown[] = []
  const stop = observeHttp(({ statusCode, errMsg }) => seen.push(statusCode ?? errMsg))
  setTransport(async (request) => Response.json({ got: new URL(request.url).search }, { status: 503 }))
  const response = await httpRequest({ url: 'http://a/b?x=1', data: { y: '中', none: null } })
  expect(response).toMatchObject({ statusCode: 503, data: { got: '?x=1&y=%E4%B8%AD' } })

  setTransport(() => Promise.reject(new TypeError('refused')))
  await expect(httpRequest({ url: 'http://a/b' })).rejects.toEqual({ errMsg: 'request:fail refused' })

  setTransport(
    (request) =>
      new Promise((_, reject) =>
        request.signal.addEventListener('abort', () => reject(new Error('aborted'))),
      ),
  )
  await expect(httpRequest({ url: 'http://a/b', timeout: 1 })).rejects.toEqual({
    errMsg: 'request:fail timeout',
  })

  // Safari may report no error if the connection breaks within a response.
  const headers = { 'Content-Type': 'application/json' }
  const cutOff = expect.stringMatching(/^request:fail .*JSON/)
  for (const received of ['', '{"id":"1","am']) {
    setTransport(() => new Response(received, { headers }))
    await expect(httpRequest({ url: 'http://a/b' })).rejects.toEqual({ errMsg: cutOff })
  }

  for (const status of [204, 401]) {
    setTransport(() => new Response(null, { status, headers }))
    expect(await httpRequest({ url: 'http://a/b' })).toMatchObject({ statusCode: status, data: '' })
  }
  expect(seen).toEqual([503, 'request:fail refused', 'request:fail timeout', cutOff, cutOff, 204, 401])
  stop()
})

test('sends the fields of an upload before the file', async () => {
  let form: FormData | undefined
  setTransport(async (request) => {
    form = await request.formData()
    return new Response(null, { status: 204 })
  })
  const filePath = storeFile(new File(['bytes'], 'a.jpg', { type: 'image/jpeg' }))
  await uploadFile({ url: 'http://a/upload', filePath, name: 'file', formData: { key: 'k' } })
  expect([...form!.keys()]).toEqual(['key', 'file'])
  expect(await (form!.get('file') as File).text()).toBe('bytes')
})

test('exchanges files with a native app', async () => {
  const photo = new File(['bytes'], 'IMG 1.jpg', { type: 'image/jpeg' })
  const opened: unknown[] = []
  const phone = nativeHost({
    ...browserHost,
    choosePictures: async () => [photo],
    chooseFile: async () => photo,
    openFile: async (...file) => void opened.push(file),
  })
  for (const { path, ...facts } of [
    ...(await phone.choosePictures({ count: 1 })),
    await phone.chooseFile({ title: '', extensions: ['jpg'] }),
  ]) {
    expect([await readFile(path), facts]).toEqual([photo, { name: 'IMG 1.jpg', size: 5 }])
    await phone.openFile(path, 'copy.jpg')
  }
  expect(opened).toEqual([
    [photo, 'copy.jpg'],
    [photo, 'copy.jpg'],
  ])
})

test('shows toast, loading mask and dialogs independently', async () => {
  vi.useFakeTimers()
  showLoading('保存中')
  showToast({ title: '已保存' })
  hideLoading()
  expect(openLayers.toast?.title).toBe('已保存')
  showToast({ title: '新的', duration: 3000 })
  vi.advanceTimersByTime(2000)
  expect(openLayers.toast?.title).toBe('新的')
  vi.advanceTimersByTime(1000)
  expect(openLayers.toast).toBeUndefined()

  const first = showDialog({ title: '一' })
  const second = showDialog({ title: '二' })
  // A second question is ignored, as it comes from a second tap.
  expect((await showDialog({ title: '二' })).confirm).toBe(false)
  openLayers.dialogs[0]?.close({ confirm: true, content: '' })
  expect(openLayers.dialogs.map((dialog) => dialog.title)).toEqual(['二'])
  openLayers.dialogs[0]?.close({ confirm: false, content: '' })
  expect([(await first).confirm, (await second).confirm]).toEqual([true, false])

  const dropped = showActionSheet(['a'])
  const chosen = showActionSheet(['b', 'c'])
  openLayers.actionSheet?.close(1)
  expect([await dropped, await chosen]).toEqual([-1, 1])
})
