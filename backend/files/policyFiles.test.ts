import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PolicyAttachment } from '../../src/api/insurance'
import { createBackend, type Backend } from '../app'

const host = 'http://127.0.0.1'
let backend: Backend
let headers: Record<string, string>

const send = (method: string, address: string, body?: FormData | string, as = headers) =>
  backend.fetch(new Request(new URL(address, host), { method, headers: as, body }))
const ask = async <Data>(method: string, path: string, body?: object) =>
  (await (await send(method, `/api/v1${path}`, body && JSON.stringify(body))).json()) as Data

async function signIn(receiver: string) {
  await ask('POST', '/otp/send', { receiver, purpose: 'login' })
  const code = { identity: receiver, code: '123456' }
  const { access_token } = await ask<{ access_token: string }>('POST', '/auth/login/otp', code)
  return { Authorization: `Bearer ${access_token}` }
}

beforeEach(async () => {
  backend = createBackend({ file: ':memory:', loginCode: '123456' })
  headers = {}
  headers = await signIn('13900007777')
})
afterEach(() => {
  backend.close()
  vi.useRealTimers()
})

const upload = (policy: string, name: string, size = 3) => {
  const form = new FormData()
  form.append('file', new File([new Uint8Array(size).fill(7)], name))
  return send('POST', `/api/v1/insurance/policies/${policy}/attachments`, form)
}

test("a policy's file is kept unchanged, for its owner and anyone with its temporary URL", async () => {
  const { id } = await ask<{ id: string }>('POST', '/insurance/policies', { name: '重疾险' })
  const path = `/insurance/policies/${id}/attachments`
  const stored = (await (await upload(id, '电子 保单.PDF')).json()) as PolicyAttachment
  expect(stored).toMatchObject({ file_name: '电子 保单.PDF', file_type: 'pdf', file_size: 3 })
  expect(await ask('GET', path)).toEqual([stored])

  const file = `/api/v1/insurance/attachments/${stored.id}/file`
  const fetched = await send('GET', file)
  expect([...new Uint8Array(await fetched.arrayBuffer())]).toEqual([7, 7, 7])
  const { url } = await ask<{ url: string }>('GET', `/insurance/attachments/${stored.id}/download`)
  expect((await send('GET', url, undefined, {})).status).toBe(200)
  expect((await send('GET', `${file}?until=9999999999999&seal=0`, undefined, {})).status).toBe(403)
  expect((await send('GET', file, undefined, {})).status).toBe(401)
  expect((await send('GET', file, undefined, await signIn('13900008888'))).status).toBe(404)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 11 * 60_000 })
  expect((await send('GET', url, undefined, {})).status).toBe(403)

  await ask('DELETE', `/insurance/policies/${id}`)
  expect((await send('GET', file)).status).toBe(404)
})

test('a policy accepts ten files of up to 20 MB, only documents and pictures', async () => {
  const { id } = await ask<{ id: string }>('POST', '/insurance/policies', { name: '重疾险' })
  const most = 20 * 1024 * 1024
  const statuses = []
  for (const [name, size] of [
    ['a.png', most],
    ['a.png', most + 1],
    ['a.png', 0],
    ['a.heic', 3],
    ['a', 3],
  ] as const)
    statuses.push((await upload(id, name, size)).status)
  expect(statuses).toEqual([200, 413, 422, 422, 422])
  for (let count = 1; count < 10; count++) expect((await upload(id, 'b.webp')).status).toBe(200)
  expect((await upload(id, 'b.webp')).status).toBe(422)
})
