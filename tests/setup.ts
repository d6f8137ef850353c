import { config } from '@vue/test-utils'
import { afterEach, expect } from 'vitest'

/** A missing property, an unknown event: what the framework warns of is a fault of the page. */
const warnings: string[] = []
config.global.config.warnHandler = (message, _, trace) => void warnings.push(`${message}\n${trace}`)

afterEach(() => {
  // What one test leaves on the device is not there for the next.
  if (typeof localStorage !== 'undefined') localStorage.clear()
  expect(warnings.splice(0)).toEqual([])
})
