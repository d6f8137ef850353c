import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/** End-to-end tests of the built app in a real browser, each with a backend of its own. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    environment: 'node',
    include: ['tests/journeys/*.test.ts'],
    // At most four browsers run all journeys. With more than one for each core, journeys could time out.
    maxWorkers: Math.min(4, availableParallelism()),
    isolate: false,
    testTimeout: 300_000,
    hookTimeout: 120_000,
    // Long, because journeys run in parallel.
    expect: { poll: { timeout: 20_000 } },
    // Printed whenever a page is left while it is loading.
    onConsoleLog: (text) => !text.startsWith('The user aborted a request.'),
  },
})
