import { config } from '@vue/test-utils'
import { afterEach, expect } from 'vitest'

// Runs idle callbacks at once.
if (typeof window !== 'undefined') window.requestIdleCallback = (work) => (work({} as IdleDeadline), 0)

/** Tests fail on Vue's warnings, e.g. about a missing property, as these are faults of the page. */
const warnings: string[] = []
config.global.config.warnHandler = (message, _, trace) => void warnings.push(`${message}\n${trace}`)

// Tests fail if a request leaves the process.
globalThis.fetch = async (asked) => {
  const { url } = new Request(asked)
  warnings.push(`A call went out to ${url}: give the test a transport`)
  throw new TypeError(`No network for ${url}`)
}

afterEach(() => {
  // Each test starts with an empty storage.
  if (typeof localStorage !== 'undefined') localStorage.clear()
  expect(warnings.splice(0)).toEqual([])
})
