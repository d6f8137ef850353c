import { beforeEach, expect, test } from 'vitest'
import type { PlanLevel, PlanNode } from '../../../src/api/rebalancing'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { createHolding } from '../assets/creation'
import { bookCash, ensureCashAccount } from '../cash/cash'
import { addPolicy } from '../insurance/policies'
import { addValuation } from '../valuations/valuations'
import { addRebalancePlan, changeRebalancePlan, planNodeAssets, rebalancePlan, saveTargets } from './plans'
import { planTemplates } from './templates'
import { allNodes } from './tree'

let account: Account
beforeEach(() => {
  account = openTestAccount()
})

const addCustom = (name: string, original_amount: number, more: object = {}) =>
  createHolding(account, { portfolio_id: 'p', is_custom: true, name, original_amount, ...more })
const depositCash = (amount: number) =>
  bookCash(account, ensureCashAccount(account, 'CNY'), {
    direction: 'in',
    entry_date: account.today,
    entry_type: 'deposit',
    amount,
  })

const level = (field: PlanLevel['field'], name: string): PlanLevel => ({
  source: 'system',
  field,
  tag_type_id: null,
  name,
})
const byClass = level('asset_category', '资产大类')
const byMarket = level('invest_market', '投资市场')
const planOf = (hierarchy: PlanLevel[], more: object = {}) =>
  addRebalancePlan(account, {
    name: '我的方案',
    hierarchy,
    scope: { mode: 'all' },
    source: 'custom',
    ...more,
  }).id
/** Path, share, target and gap of all categories with holdings or a target. */
const nodesOf = (id: string) =>
  allNodes(rebalancePlan(account, id).tree)
    .filter(({ value, target_ratio }) => value > 0 || target_ratio)
    .map(({ path, ratio, target_ratio, gap }) => [path, ratio, target_ratio, gap])
const find = (tree: PlanNode[], path: string) => allNodes(tree).find((node) => node.path === path)!

test('moving money within a plan only changes shares; new money also changes the total', () => {
  const { hierarchy, targets } = planTemplates.find(({ id }) => id === 'stocks_and_bonds')!
  addCustom('股票', 6000, { custom_asset_category: '股票类' })
  const bonds = addCustom('债券', 2000, { custom_asset_category: '债券类' })
  const deposit = addCustom('存款', 2000, { custom_asset_category: '现金类' })
  const id = planOf(hierarchy, { targets, source: 'template' })
  expect(rebalancePlan(account, id)).toMatchObject({
    total_value: 10_000,
    health: { level: 'danger', max_deviation: 20 },
  })
  expect(nodesOf(id)).toEqual([
    ['股票类', 60, 60, 0],
    ['债券类', 20, 40, -20],
    ['现金类', 20, null, null],
  ])

  const set = (holding: { id: string }, amount: number) => {
    const [first] = account.book.entries(holding.id)
    account.book.saveEntry({ ...first!, amount, original_amount: amount })
  }
  set(deposit, 0)
  set(bonds, 4000)
  expect(nodesOf(id)).toEqual([
    ['股票类', 60, 60, 0],
    ['债券类', 40, 40, 0],
  ])
  expect(rebalancePlan(account, id).health).toMatchObject({ level: 'ok', max_deviation: 0 })
  set(bonds, 6000)
  // 6,000 of 12,000 each.
  expect(nodesOf(id)).toEqual([
    ['股票类', 50, 60, -10],
    ['债券类', 50, 40, 10],
  ])
})

test('compares a category as a whole, including subcategories without a target', () => {
  addCustom('沪股', 5000, { custom_asset_category: '股票类', custom_invest_market: 'A股' })
  addCustom('美股', 1000, { custom_asset_category: '股票类', custom_invest_market: '美股' })
  addCustom('存单', 4000, { custom_asset_category: '现金类' })
  const id = planOf([byClass, byMarket])
  expect(rebalancePlan(account, id).health).toMatchObject({ level: 'unset', max_deviation: null })
  // Targets of parent categories are ignored: they are the sum of their subcategories.
  saveTargets(account, id, { 股票类: 99, '股票类.A股': 40, '股票类.港股': 0 })
  expect(nodesOf(id).slice(0, 2)).toEqual([
    ['股票类', 60, 40, 20],
    ['股票类.A股', 50, 40, 10],
  ])
  saveTargets(account, id, { '股票类.A股': 40, '股票类.美股': 10 })
  expect(nodesOf(id)[0]).toEqual(['股票类', 60, 50, 10])
  const { tree } = rebalancePlan(account, id)
  expect(find(tree, '现金类.未分类')).toMatchObject({ ratio: 40, target_ratio: null, gap: null })
  // Categories without holdings can have a target, too.
  expect(find(tree, '黄金类.欧洲')).toMatchObject({ value: 0, target_ratio: null })
  expect(() => saveTargets(account, id, { '股票类.A股': 60, '股票类.美股': 41 })).toThrow()
})

test('a category keeps its target while no subcategory has one, however its assets are classified', () => {
  const values = Array.from({ length: 30 }, (_, index) => ({ id: `v${index}`, value: `标签${index}` }))
  account.put('tag_types', 'use', { id: 'use', name: '用途', values })
  const byUse: PlanLevel = { source: 'user', field: null, tag_type_id: 'use', name: '用途' }
  const shares = addCustom('沪股', 6000, { custom_asset_category: '股票类', custom_invest_market: 'A股' })
  depositCash(4000)
  const id = planOf([byClass, byMarket, byUse])
  saveTargets(account, id, { 股票类: 60, '股票类.A股': 60, 现金类: 40 })
  const stocks = [
    ['股票类', 60, 60, 0],
    ['股票类.A股', 60, 60, 0],
  ]
  const cash = [
    ['现金类', 40, 40, 0],
    ['现金类.未分类', 40, null, null],
  ]
  expect(nodesOf(id)).toEqual([...stocks, ...cash])
  account.book.saveHolding({ ...shares, tags: [{ tagTypeId: 'use', tagValueId: 'v1' }] })
  expect(nodesOf(id)).toEqual([...stocks, ['股票类.A股.v1', 60, null, null], ...cash])
  // There are too many combinations to list, but not too many parent categories.
  const { tree, health } = rebalancePlan(account, id)
  expect(health).toMatchObject({ level: 'ok', max_deviation: 0 })
  expect(find(tree, '黄金类.欧洲')).toMatchObject({ value: 0, children: [] })
})

test('without holdings, no target is missed', () => {
  const id = planOf([byClass], { targets: { 股票类: 60, 债券类: 40 } })
  expect(rebalancePlan(account, id).health).toEqual({ level: 'ok', label: '暂无资产', max_deviation: null })
  expect(nodesOf(id)).toEqual([
    ['股票类', 0, 60, null],
    ['债券类', 0, 40, null],
  ])
})

test('a plan includes an insurance policy that counts in the total, but not a home', () => {
  const policy = { name: '年金', category: 'savings', currency: 'CNY', premium_frequency: 'yearly' }
  addPolicy(account, { ...policy, cash_value: 3000, counts_in_total: true })
  addValuation(account, { name: '住房', currency: 'CNY', value: 900_000, counts_in_total: true })
  depositCash(1000)
  expect(nodesOf(planOf([byClass]))).toEqual([
    ['现金类', 25, null, null],
    ['其他类', 75, null, null],
  ])
})

test('a tag type with any name can be a level, and changing the levels removes the targets', () => {
  const values = [{ id: 'core', value: '核心' }]
  account.put('tag_types', 'use', { id: 'use', name: '用途', values })
  const tagged = addCustom('存单', 3000, { custom_asset_category: '现金类' })
  account.book.saveHolding({ ...tagged, tags: [{ tagTypeId: 'use', tagValueId: 'core' }] })
  depositCash(1000)
  const byUse: PlanLevel = { source: 'user', field: null, tag_type_id: 'use', name: '用途' }
  const id = planOf([byUse, byClass])
  saveTargets(account, id, { 'core.现金类': 70 })
  account.put('tag_types', 'use', { id: 'use', name: '用途', values: [{ id: 'core', value: '主力' }] })
  expect(find(rebalancePlan(account, id).tree, 'core')).toMatchObject({ name: '主力', ratio: 75, gap: 5 })
  expect(planNodeAssets(account, id, 'core').map(({ name }) => name)).toEqual(['存单'])
  expect(planNodeAssets(account, id, '未分类').map(({ asset_id }) => asset_id)).toEqual([undefined])

  // Cash accounts belong to no portfolio.
  const change = {
    name: '新名',
    hierarchy: [byUse, byClass],
    scope: { mode: 'include', portfolioIds: ['p'] },
  }
  changeRebalancePlan(account, id, change)
  expect(nodesOf(id)).toEqual([
    ['core', 100, 70, 30],
    ['core.现金类', 100, 70, 30],
  ])
  changeRebalancePlan(account, id, { ...change, hierarchy: [byClass, byUse], targets: {} })
  expect(rebalancePlan(account, id)).toMatchObject({ name: '新名', health: { level: 'unset' } })
  expect(() => planOf([byClass, byClass])).toThrow()
  expect(() => planOf([byClass], { scope: { mode: 'include', portfolioIds: [] } })).toThrow()
})

test('a plan keeps its other levels when the tag type of one level is deleted', () => {
  const values = ['核心', '卫星'].map((value) => ({ id: value, value }))
  account.put('tag_types', 'use', { id: 'use', name: '用途', values })
  addCustom('存单', 3000, { custom_asset_category: '现金类' })
  const byUse: PlanLevel = { source: 'user', field: null, tag_type_id: 'use', name: '用途' }
  const targets = { '核心.现金类': 50, '卫星.现金类': 10, '卫星.股票类': 40 }
  const id = planOf([byUse, byClass], { targets })
  account.remove('tag_types', 'use')
  const { name, hierarchy, scope } = rebalancePlan(account, id)
  expect(hierarchy).toEqual([byClass])
  expect(nodesOf(id)).toEqual([
    ['股票类', 0, 40, -40],
    ['现金类', 100, 60, 40],
  ])
  saveTargets(account, id, { 现金类: 70 })
  changeRebalancePlan(account, id, { name, hierarchy, scope: { ...scope } })
  expect(nodesOf(id)).toEqual([['现金类', 100, 70, 30]])
  expect(planNodeAssets(account, id, '现金类')).toHaveLength(1)
})

test('a category keeps its whole target without a deleted level, even if parts of it were set on another level', () => {
  const values = ['核心', '卫星'].map((value) => ({ id: value, value }))
  account.put('tag_types', 'use', { id: 'use', name: '用途', values })
  const byUse: PlanLevel = { source: 'user', field: null, tag_type_id: 'use', name: '用途' }
  const targets = { '股票类.核心': 30, '股票类.卫星.A股': 20, '债券类.核心.A股': 40 }
  const id = planOf([byClass, byUse, byMarket], { targets })
  account.remove('tag_types', 'use')
  expect(nodesOf(id).map(([path, , target]) => [path, target])).toEqual([
    ['股票类', 50],
    ['债券类', 40],
    ['债券类.A股', 40],
  ])
})

test('a plan for portfolios with a tag includes no portfolio after the tag was deleted', () => {
  account.put('tag_types', 'owner', { id: 'owner', name: '归属', values: [{ id: 'me', value: '我' }] })
  const tags = [{ tagTypeId: 'owner', tagValueId: 'me' }]
  account.put('portfolios', 'p', { ...account.get('portfolios', 'p')!, tags })
  addCustom('存单', 3000, { custom_asset_category: '现金类' })
  const filters = [{ tagTypeId: 'owner', tagValueIds: ['me'] }]
  const id = planOf([byClass], { scope: { mode: 'portfolio_tag', filters } })
  expect(rebalancePlan(account, id).total_value).toBe(3000)
  account.remove('tag_types', 'owner')
  expect(rebalancePlan(account, id).total_value).toBe(0)
})
