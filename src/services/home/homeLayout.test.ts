import { expect, test } from 'vitest'
import {
  defaultHomeModuleOrder,
  defaultHomeModuleVisibility,
  insertMissingHomeModules,
  isHomeLayoutCurrent,
  migrateHomeLayoutVersion,
  migrateLegacyAnalysisModule,
  normalizeAssetCardSkin,
  pickHomeSettings,
  rearrangeModules,
  sortHomeModules,
} from './homeLayout'

test('replaces the analysis card of older versions by three', () => {
  const order = ['trend', 'analysis_overview', 'liability']
  const inOwnOrder = migrateLegacyAnalysisModule(order, { trend: false }, ['profit', 'configuration'], {
    profit: true,
    configuration: 'yes',
  })
  expect(inOwnOrder.order).toEqual(['trend', 'profit', 'configuration', 'liability'])
  expect(inOwnOrder.visibility).toMatchObject({ trend: false, profit: true, configuration: true })
  expect(inOwnOrder.migrated).toBe(true)
  expect(order).toHaveLength(3)

  const withoutSubOrder = migrateLegacyAnalysisModule(order, null, [], null)
  expect(withoutSubOrder.order).toEqual(['trend', 'configuration', 'profit', 'dividend_brief', 'liability'])
})

test('keeps a current layout unchanged', () => {
  expect(migrateLegacyAnalysisModule(['trend'], null, null, null)).toEqual({
    order: ['trend'],
    visibility: defaultHomeModuleVisibility,
    migrated: false,
  })
  expect(migrateLegacyAnalysisModule('broken', null, null, null).order).toEqual(defaultHomeModuleOrder)
})

test('reads settings and themes', () => {
  const settings = pickHomeSettings({ home_show_net_worth: false, home_asset_card_skin: 'lake', other: 1 })
  expect(settings).toMatchObject({ netWorth: false, assetCardSkin: 'lake', moduleOrder: null })
  expect(Object.keys(settings)).toHaveLength(14)
  expect(['frost', 'tint', '', undefined].map(normalizeAssetCardSkin)).toEqual([
    'lake',
    'tint',
    'brand',
    'brand',
  ])
})

test('upgrades a stored order once, and keeps hidden cards when reordering', () => {
  const old = ['trend', 'profit', 'home_tools', 'gone']
  const complete = insertMissingHomeModules(old)
  expect([...complete].sort()).toEqual([...defaultHomeModuleOrder].sort())
  expect(complete.indexOf('trend')).toBeLessThan(complete.indexOf('profit'))

  const order = ['trend', 'home_tools', 'profit']
  expect(migrateHomeLayoutVersion(order, 2)).toEqual(['home_tools', 'trend', 'profit'])
  expect(migrateHomeLayoutVersion(order, null)).toEqual(['home_tools', 'trend', 'profit'])
  expect(migrateHomeLayoutVersion(order, 3)).toBe(order)
  expect([null, 2, 3, 4].map(isHomeLayoutCurrent)).toEqual([false, false, true, true])

  const arranged = rearrangeModules(defaultHomeModuleOrder, ['distribution', 'trend'])
  expect(arranged.slice(0, 5)).toEqual(['home_tools', 'price_anchor', 'distribution', 'trend', 'top_assets'])
  expect(sortHomeModules(['trend'])[0]?.key).toBe('home_tools')
})
