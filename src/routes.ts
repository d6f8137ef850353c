import type { Component } from 'vue'
import type { Route } from '@/platform/pages'
import { whenIdle } from '@/platform/window'
import home from './pages/home/home.vue'
import { pageTable } from './pageTable'

/** The four tabs, in the order of the tab bar. */
const tabs = ['pages/home/home', 'pages/portfolio/portfolio', 'pages/analysis/index', 'pages/my/my']

export const entryPage = tabs[0]!
export const signInPage = 'pages/login/login'

/**
 * The pages in `src/pages/`. Home is part of the main chunk: as a chunk of its own, it would split the code it shares
 * with other pages into some fifty small files.
 */
const pageFiles: Record<string, () => Promise<Component>> = {
  './pages/home/home.vue': () => Promise.resolve(home),
  ...import.meta.glob<Component>(
    [
      './pages/analysis/{index,liability/index,dividend/*,profit/pages/*}.vue',
      './pages/portfolio/portfolio.vue',
      './pages/my/my.vue',
      './pages/login/login.vue',
    ],
    { import: 'default' },
  ),
}
/** One chunk per area. Its `index.ts` maps URLs to pages. */
const areas = import.meta.glob<Record<string, Component>>('./subpages/*/index.ts', { import: 'default' })

const oftenOpened = ['portfolios', 'assets', 'catalogue', 'tags'].map(
  (area) => areas[`./subpages/${area}/index.ts`]!,
)

/**
 * Prefetches the pages in `src/pages/` and the most used areas, so that they open at once and offline. One at a time,
 * to keep the connection free for the user's requests.
 */
export async function fetchPages(): Promise<void> {
  for (const load of [...oftenOpened, ...Object.values(pageFiles)]) {
    await new Promise<void>(whenIdle)
    await codeOf<unknown>(load).catch(() => {})
  }
}

const loaded = new Map<unknown, unknown>()

/** Caches the imported module: even a repeated `import()` delays the page by a frame. */
async function codeOf<Code>(load?: () => Promise<Code>): Promise<Code | undefined> {
  if (!loaded.has(load)) loaded.set(load, await load?.())
  return loaded.get(load) as Code | undefined
}

async function loadPage(path: string, area?: string): Promise<Component> {
  const built = area
    ? (await codeOf(areas[`./subpages/${area}/index.ts`]))?.[path]
    : await codeOf(pageFiles[`./${path}.vue`])
  if (!built) throw new Error(`There is no page ${path}`)
  return built
}

const listed: Route[] = pageTable.flatMap(([address, rows, area]) =>
  rows.map(([name, title, ...flags]) => {
    const path = `${address}/${name}`
    const tab = tabs.indexOf(path)
    return {
      path,
      title,
      load: () => loadPage(path, area),
      tab: tab < 0 ? undefined : tab,
      rotates: flags.includes('rotates'),
      systemBar: flags.includes('system-bar'),
      needs: flags.find((flag) => flag.startsWith('needs:'))?.slice('needs:'.length),
    }
  }),
)

/** A page with all UI components in all their states; not part of the production build. */
const gallery: Route[] = import.meta.env.DEV
  ? [
      {
        path: 'subpages/common/gallery',
        title: '组件',
        load: async () => (await import('./subpages/gallery/gallery.vue')).default,
      },
    ]
  : []

export const routes = [...listed, ...gallery]
