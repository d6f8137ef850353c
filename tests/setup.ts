import { config } from '@vue/test-utils'
import { afterEach, expect } from 'vitest'

// What is put off until the device has time happens at once.
if (typeof window !== 'undefined') window.requestIdleCallback = (work) => (work({} as IdleDeadline), 0)

/** A missing property, an unknown event: what the framework warns of is a fault of the page. */
const warnings: string[] = []
config.global.config.warnHandler = (message, _, trace) => void warnings.push(`${message}\n${trace}`)

// Nothing that listens on this machine answers a test.
globalThis.fetch = async (asked) => {
  const { url } = new Request(asked)
  warnings.push(`A call went out to ${url}: give the test a transport`)
  throw new TypeError(`No network for ${url}`)
}

afterEach(() => {
  // What one test leaves on the device is not there for the next.
  if (typeof localStorage !== 'undefined') localStorage.clear()
  expect(warnings.splice(0)).toEqual([])
})
