import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from './expectConsole'
import { startLocalBackend, type LocalBackend } from './localBackend'

/** What happens to a call on its way: it is refused, its answer waits until `arrive`, or the answer is lost. */
type Fault = 'refused' | 'held' | 'lost' | undefined

/** Between the app and the backend in this process; begins anew with each `openApp`. */
export const network = {
  fault: (_path: string, _method: string): Fault => undefined,
  /** The paths of all calls so far. */
  requests: [] as string[],
  /** Whether the service knows a write again that is sent a second time. */
  supportsKeys: true,
}
const noFault = network.fault
let backend: LocalBackend
let held: (() => void)[] = []
/** Answers that the backend is working out. */
let awaited = 0

export async function answer(request: Request): Promise<Response> {
  const path = new URL(request.url).pathname.replace('/api/v1', '')
  network.requests.push(path)
  const end = network.fault(path, request.method)
  if (end === 'refused') return new Response('{}', { status: 422 })
  awaited += 1
  const given = await backend.answer(request).finally(() => (awaited -= 1))
  if (!network.supportsKeys) given.headers.delete('Idempotency-Keys')
  if (end === 'held') await new Promise<void>((go) => held.push(go))
  if (end === 'lost') throw new TypeError('gone')
  return given
}

/** The app of a new user who just signed in, or of one of the sample accounts, at noon of this day. */
export async function openApp(day: string, sampleIdentity?: string) {
  vi.useFakeTimers({ now: new Date(`${day}T12:00:00+08:00`) })
  expectConsole('[Request]', '[Write]')
  setActivePinia(createPinia())
  Object.assign(network, { fault: noFault, requests: [], supportsKeys: true })
  held = []
  backend = startLocalBackend({ sampleAccount: sampleIdentity !== undefined })
  setTransport(answer)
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

/** Lets so much time pass, and then waits for all answers and for what is loaded for them, however busy the machine is. */
export async function settle(ms = 0) {
  for (let turn = 0; turn < 10; turn++) await vi.advanceTimersByTimeAsync(ms / 10)
  // What an answer says may lead to another question, once it is read.
  for (let quiet = 0; quiet < 3; quiet = awaited ? 0 : quiet + 1) {
    await vi.dynamicImportSettled()
    await vi.advanceTimersByTimeAsync(0)
    await flushPromises()
  }
}

/** The answers come that were kept waiting. */
export async function deliverResponses() {
  held.splice(0).forEach((go) => go())
  await settle()
}

/** The answer to this write is lost, however often it is asked for, and its user leaves it at that. */
export async function loseResponse(path: string, work: () => unknown) {
  network.fault = (asked, method) => (asked.endsWith(path) && method === 'POST' ? 'lost' : undefined)
  void work()
  await settle(30_000)
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  network.fault = noFault
}

/** What is saved after it takes the place of what was stored. */
export async function replaceLostEntry() {
  await settle(2000)
  openLayers.actionSheet!.close(0)
  await settle(2000)
}
