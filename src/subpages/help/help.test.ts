import { expect, test } from 'vitest'
import { pageTable } from '@/pageTable'
import { ownArticles } from '@/services/help/articles'
import { helpArticlePath } from '@/services/help/helpUrl'
import { topics } from './topics'

test('each help link opens its own topic', () => {
  const keys = [
    ...['QUICK_START', 'PORTFOLIO_CREATE', 'PROFIT_INTRODUCTION', 'PROFIT_SPLIT', 'PROFIT_FX_PNL'],
    ...['ANALYSIS_TAG', 'ANALYSIS_CUSTOM', 'ANALYSIS_PROFIT', 'ANALYSIS_ALLOCATION', 'ANALYSIS_DIVIDEND'],
    ...['RECURRING_PLAN', 'INDEX_COST'],
  ]
  const names = keys.map((key) => helpArticlePath(key).split('/').at(-1)!)
  expect(new Set(names).size).toBe(keys.length)
  expect(names.filter((name) => !topics[name])).toEqual([])
})

test('the topics on the home tab exist, and each topic links to a page of the app', () => {
  const titles = ownArticles.map(({ path }) => topics[path.split('/').at(-1)!]?.title)
  expect(titles).toEqual(ownArticles.map(({ title }) => title))
  const pages = pageTable.flatMap(([folder, rows]) => rows.map(([path]) => `/${folder}/${path}`))
  const places = Object.values(topics).flatMap(({ place }) => place?.page ?? [])
  expect(places.filter((place) => !pages.includes(place))).toEqual([])
})
