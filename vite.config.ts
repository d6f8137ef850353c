import vue from '@vitejs/plugin-vue'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import { compiledAhead } from './scripts/compiledAhead.ts'
import { lazyImports } from './scripts/lazyImports.ts'
import { layoutUnits } from './scripts/rpx.ts'
import { startedByPage } from './scripts/startedByPage.ts'

const modes = ['local', 'test', 'prod']
const withoutPage = ['backend/**/*.test.ts', 'src/{api,services}/**/*.test.ts']
/** From version 25, Node.js defines a `localStorage`, which would hide that of the test environment. */
const execArgv = process.allowedNodeEnvironmentFlags.has('--webstorage') ? ['--no-webstorage'] : []

export default defineConfig(() => {
  const mode = process.env.VELMORA_MODE ?? 'local'
  if (!modes.includes(mode))
    throw new Error(`VELMORA_MODE is "${mode}"; it must be one of ${modes.join(', ')}`)
  const backend = { target: `http://127.0.0.1:${process.env.PORT ?? '8000'}`, changeOrigin: false }
  return {
    plugins: [vue(), startedByPage(), compiledAhead(), lazyImports()],
    resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
    define: { __ENV_MODE__: JSON.stringify(mode) },
    css: { postcss: { plugins: [layoutUnits()] } },
    server: {
      host: '127.0.0.1',
      // Without `changeOrigin`, as the backend only accepts requests from its own host name.
      proxy: { '/api': backend, '/web-login': backend },
    },
    // The oldest supported browsers. Keep `lib` in tsconfig.json and the check in public/start.js in line with them.
    build: { target: ['chrome87', 'safari14.1'], chunkSizeWarningLimit: 700 },
    test: {
      // Long, because tests run in parallel on all cores.
      testTimeout: 60_000,
      hookTimeout: 60_000,
      pool: 'threads',
      // Never a single worker: Vitest would no longer isolate the files of `vmThreads`.
      maxWorkers: availableParallelism() < 4 ? 2 : undefined,
      execArgv,
      projects: [
        {
          // Rules and books need no page. Those that read what a device keeps ask for one in their first line:
          // `// @vitest-environment happy-dom`.
          extends: true as const,
          test: { name: 'rules', include: withoutPage, isolate: false },
        },
        {
          extends: true as const,
          test: {
            name: 'pages',
            include: ['src/**/*.test.ts'],
            exclude: withoutPage,
            environment: 'happy-dom',
            // Isolates the files from each other, and reuses loaded modules.
            pool: 'vmThreads' as const,
            setupFiles: ['tests/setup.ts'],
          },
        },
      ],
    },
  }
})
