import { expect, vi } from 'vitest'
import { createBackend, type Backend, type BackendOptions } from './app'

/** For tests: a backend in memory, used through its API. The test sets the date. */
let backend: Backend | undefined
let token = ''
const code = '123456'

export function setDay(day: string) {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(new Date(`${day}T10:00:00+08:00`))
}

export function openBackend(options: Partial<BackendOptions> = {}) {
  backend = createBackend({ file: ':memory:', loginCode: code, ...options })
  token = ''
}

export function closeBackend() {
  backend?.close()
  vi.useRealTimers()
}

/** Signs in. The following requests are sent as this user. */
export async function signIn(identity = '13900007777') {
  token = ''
  await sendCode(identity, 'login')
  token = (await ask<{ access_token: string }>('POST', '/auth/login/otp', { identity, code })).access_token
}

export async function send(method: string, path: string, body?: unknown) {
  const headers = new Headers(token ? { Authorization: `Bearer ${token}` } : {})
  const url = `http://127.0.0.1/api/v1${path}`
  const response = await backend!.fetch(new Request(url, { method, headers, body: JSON.stringify(body) }))
  return { status: response.status, response: (await response.json()) as unknown }
}

export async function ask<Data>(method: string, path: string, body?: unknown, expected = 200) {
  const { status, response } = await send(method, path, body)
  expect({ path, status, response }).toMatchObject({ path, status: expected })
  return response as Data
}

export const sendCode = (receiver: string, purpose = 'bind') =>
  ask('POST', '/otp/send', { receiver, purpose })

export const bindPhone = (phone: string, more: object = {}, expected = 200) =>
  ask('POST', '/auth/bind/phone', { phone, code, ...more }, expected)
