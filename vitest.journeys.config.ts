import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/** Roads through the built app in a real browser, each against a backend of its own. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    environment: 'node',
    include: ['tests/journeys/*.test.ts'],
    // Four browsers and as many backends serve all of them.
    maxWorkers: 4,
    isolate: false,
    testTimeout: 300_000,
    hookTimeout: 120_000,
    // A busy machine takes its time.
    expect: { poll: { timeout: 20_000 } },
    // Each page that is left while it loads something.
    onConsoleLog: (text) => !text.startsWith('The user aborted a request.'),
  },
})
