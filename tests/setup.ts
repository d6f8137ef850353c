import { afterEach } from 'vitest'

// What one test leaves on the device is not there for the next.
afterEach(() => {
  if (typeof localStorage !== 'undefined') localStorage.clear()
})
