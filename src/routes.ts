import type { Component } from 'vue'
import type { Route } from '@/platform/pages'
import { whenIdle } from '@/platform/window'
import home from './pages/home/home.vue'
import { pageTable } from './pageTable'

/** The four tabs; their order is that of the bar. */
const tabs = ['pages/home/home', 'pages/portfolio/portfolio', 'pages/analysis/index', 'pages/my/my']

export const entryPage = tabs[0]!
export const signInPage = 'pages/login/login'

/**
 * The app's own pages, each by its path. Home is part of the first script: fetched on its own it would share so much
 * with the others that it came in some fifty small files.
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
/** One unit for each area: its index names the area's pages by their addresses. */
const areas = import.meta.glob<Record<string, Component>>('./subpages/*/index.ts', { import: 'default' })

/** Where most taps lead. */
const oftenOpened = ['portfolios', 'assets', 'catalogue', 'tags'].map(
  (area) => areas[`./subpages/${area}/index.ts`]!,
)

/**
 * Fetches ahead the app's own pages and those of the areas that are often opened: they open without a network, too. One
 * after the other, so that a tap never waits for all of them.
 */
export async function fetchPages(): Promise<void> {
  for (const load of [...oftenOpened, ...Object.values(pageFiles)]) {
    await new Promise<void>(whenIdle)
    await codeOf<unknown>(load).catch(() => {})
  }
}

const loaded = new Map<unknown, unknown>()

/** Imports it once: to ask again for what is there takes a frame in which nothing happens. */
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
      turns: flags.includes('turns'),
      systemBar: flags.includes('system-bar'),
      needs: flags.find((flag) => flag.startsWith('needs:'))?.slice('needs:'.length),
    }
  }),
)

/** Every control side by side, in all its states; the delivered app doesn't have it. */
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
