import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { switchTab } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { expectConsole } from './expectConsole'
import { startLocalBackend, type LocalBackend } from './localBackend'

/**
 * What happens to a request: it is refused, its response is held back until `deliverResponses`, or its response is
 * lost.
 */
type Fault = 'refused' | 'held' | 'lost' | undefined

/** The simulated network between the app and the backend. Reset by each `openApp`. */
export const network = {
  fault: (_path: string, _method: string): Fault => undefined,
  /** The paths of all requests so far. */
  requests: [] as string[],
  /** Whether the backend recognises a repeated write by its idempotency key. */
  supportsKeys: true,
  /** Whether responses omit null, 0, false, and empty texts and lists, as the hosted service may. */
  omitsEmptyValues: false,
}
const noFault = network.fault
let backend: LocalBackend
let held: (() => void)[] = []
/** The number of requests that the backend is handling. */
let awaited = 0

export async function respond(request: Request): Promise<Response> {
  const path = new URL(request.url).pathname.replace('/api/v1', '')
  network.requests.push(path)
  const end = network.fault(path, request.method)
  if (end === 'refused') return new Response('{}', { status: 422 })
  awaited += 1
  const response = await backend.respond(request).finally(() => (awaited -= 1))
  if (!network.supportsKeys) response.headers.delete('Idempotency-Keys')
  if (end === 'held') await new Promise<void>((resolve) => held.push(resolve))
  if (end === 'lost') throw new TypeError('gone')
  return network.omitsEmptyValues ? withoutEmptyValues(response) : response
}

async function withoutEmptyValues(response: Response): Promise<Response> {
  const isEmpty = (value: unknown) =>
    [null, 0, false, ''].includes(value as null) || (Array.isArray(value) && !value.length)
  const text = await response.text()
  const data: unknown =
    text &&
    JSON.parse(text, function (this: unknown, _, value: unknown) {
      return isEmpty(value) && !Array.isArray(this) ? undefined : value
    })
  return new Response(data ? JSON.stringify(data) : text, response)
}

/** Opens the app at noon of this day, signed in as a new user or with one of the sample accounts. */
export async function openApp(day: string, sampleIdentity?: string) {
  vi.useFakeTimers({ now: new Date(`${day}T12:00:00+08:00`) })
  expectConsole('[Request]', '[Write]')
  setActivePinia(createPinia())
  Object.assign(network, { fault: noFault, requests: [], supportsKeys: true, omitsEmptyValues: false })
  held = []
  backend = startLocalBackend({ sampleAccount: sampleIdentity !== undefined })
  setTransport(respond)
  const { access_token, user } = await backend.signIn(sampleIdentity)
  useUserStore().setAuth(access_token, user)
}

export function closeApp() {
  useUserStore().logout()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  hideToast()
  backend.end()
  vi.useRealTimers()
}

/** Advances the clock, then waits for all responses and lazily loaded modules. */
export async function settle(ms = 0) {
  for (let round = 0; round < 10; round++) await vi.advanceTimersByTimeAsync(ms / 10)
  // A response may cause further requests, so wait until there was none for three rounds.
  for (let quiet = 0; quiet < 3; quiet = awaited ? 0 : quiet + 1) {
    await vi.dynamicImportSettled()
    await vi.advanceTimersByTimeAsync(0)
    await flushPromises()
  }
}

/** Delivers the responses that were held back. */
export async function deliverResponses() {
  held.splice(0).forEach((resolve) => resolve())
  await settle()
}

/** Runs `work`, and leaves the page before the response to a write to `path` arrives. */
export async function leaveBeforeResponse(path: string, work: () => unknown) {
  network.fault = (request, method) => (request === path && method === 'POST' ? 'held' : undefined)
  void work()
  await settle()
  void switchTab('/pages/home/home')
  await settle()
  network.fault = noFault
  await deliverResponses()
}

/** Runs `work` while all responses to writes to `path` are lost. The user then stops retrying. */
export async function loseResponse(path: string, work: () => unknown) {
  network.fault = (request, method) => (request.endsWith(path) && method === 'POST' ? 'lost' : undefined)
  void work()
  await settle(30_000)
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  network.fault = noFault
}

/**
 * Runs `work`, which saves a change. The connection breaks after the backend has stored it. The user then stops
 * retrying, and the connection returns.
 */
export async function breakConnectionAfterSave(work: () => unknown) {
  let isBroken = false
  network.fault = (_, method) => {
    isBroken ||= method !== 'GET'
    return isBroken ? 'lost' : undefined
  }
  void work()
  await settle(60_000)
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  network.fault = noFault
}

/** Chooses to replace the entry of the lost response with the new one. */
export async function replaceLostEntry() {
  await settle(2000)
  openLayers.actionSheet!.close(0)
  await settle(2000)
}
