import type { Plugin } from 'vite'

const fetchFirst = `
import { fetchFiles } from '@/platform/lazyFiles'
export const __vitePreload = (load, files = [], importer) =>
  fetchFiles(files.map((file) => assetsURL(file, importer))).then(
    () => preload(load, files, importer),
    (error) => preload(() => Promise.reject(error)),
  )
`

/**
 * Vite calls `__vitePreload` for each `import()`. In the build, it fetches the files first: see `fetchFiles`. If that
 * fails, Vite's own function reports it, as `vite:preloadError`.
 */
export const lazyImports = (): Plugin => ({
  name: 'lazy-imports',
  apply: 'build',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler: (code) => code.replace('export const __vitePreload', 'const preload') + fetchFirst,
  },
})
