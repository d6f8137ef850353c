import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createPortfolio } from '@/api/portfolios'
import { createRebalancePlan, getRebalancePlan, type PlanLevel } from '@/api/rebalancing'
import { createTagType, getTagTypes, saveTagValues, updateTagType } from '@/api/tags'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { everything } from '@/services/charts/scope'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage, press } from '../../../../tests/openPage'
import { breakConnectionAfterSave, closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import Wizard from './wizard.vue'

let page: VueWrapper
beforeEach(() => openApp('2026-03-04'))
afterEach(() => {
  page.unmount()
  closeApp()
})

const hierarchy: PlanLevel[] = [
  { source: 'system', field: 'asset_category', tag_type_id: null, name: '资产大类' },
]
const plan = { name: '我的方案', hierarchy, scope: everything }
const addPlan = (targets = {}) =>
  call(createRebalancePlan, { body: { ...plan, source: 'custom' as const, template_id: null, targets } })

test('renaming a plan keeps the scope that another device sets while this one is saving', async () => {
  const { id: portfolio } = await call(createPortfolio, { body: { name: '家' } })
  const scope = { mode: 'include', portfolioIds: [portfolio] }
  const id = (await addPlan()).id!
  page = await openPage(`subpages/rebalance/create/wizard?planId=${id}`, Wizard)
  await settle(1000)
  await press('下一步')
  await page.get('input').setValue('养老')
  let isChanged = false
  setTransport(async (sent) => {
    if (sent.method === 'PUT' && !isChanged) {
      isChanged = true
      await request({ url: `/rebalance/plans/${id}`, method: 'PUT', data: { ...plan, scope } })
    }
    return respond(sent)
  })
  await press('保存')
  await settle(3000)
  expect(await call(getRebalancePlan, { id })).toMatchObject({ name: '养老', scope })
})

test('asks before new levels delete the targets, and keeps a name that another device sets meanwhile', async () => {
  const id = (await addPlan({ 股票类: 60 })).id!
  page = await openPage(`subpages/rebalance/create/wizard?planId=${id}`, Wizard)
  await settle(1000)
  await press('再加一级')
  await press('请选择维度')
  await press('风险等级')
  await press('下一步')
  await press('保存')
  await settle(1000)
  await request({ url: `/rebalance/plans/${id}`, method: 'PUT', data: { ...plan, name: '养老' } })
  // The app asks again, as the plan has changed.
  for (let turn = 0; turn < 2; turn++) {
    expect(openLayers.dialogs.map(({ title }) => title)).toEqual(['修改分类结构'])
    openLayers.dialogs[0]!.close({ confirm: true, content: '' })
    await settle(1000)
  }
  const { name, hierarchy: levels, health } = await call(getRebalancePlan, { id })
  expect([name, levels.length, health.level]).toEqual(['养老', 2, 'unset'])
})

test('keeps the targets of a plan that is saved unchanged after its tag type was renamed', async () => {
  const type = { name: '用途', scope: ['asset'], color: '#0052D9' }
  const { id: tag_type_id } = await call(createTagType, { body: type })
  const values = [{ id: null, value: '养老', color: null, order: 0 }]
  await call(saveTagValues, { id: tag_type_id, body: { values } })
  const [pension] = (await call(getTagTypes)).find(({ id }) => id === tag_type_id)!.values
  const level: PlanLevel = { source: 'user', field: null, tag_type_id, name: '用途' }
  const body = { ...plan, hierarchy: [level], source: 'custom' as const, template_id: null }
  const id = (await call(createRebalancePlan, { body: { ...body, targets: { [pension!.id]: 60 } } })).id!
  await call(updateTagType, { id: tag_type_id, body: { ...type, name: '目的' } })
  page = await openPage(`subpages/rebalance/create/wizard?planId=${id}`, Wizard)
  await settle(1000)
  await press('下一步')
  await press('保存')
  await settle(1000)
  expect(openLayers.dialogs).toEqual([])
  const { hierarchy: levels, tree } = await call(getRebalancePlan, { id })
  expect([levels[0]!.name, tree[0]!.target_ratio]).toEqual(['目的', 60])
})

test('after a lost response, saves a name and levels that are changed back', async () => {
  const id = (await addPlan()).id!
  page = await openPage(`subpages/rebalance/create/wizard?planId=${id}`, Wizard)
  await settle(1000)
  await press('再加一级')
  await press('请选择维度')
  await press('风险等级')
  await press('下一步')
  await page.get('input').setValue('养老')
  await breakConnectionAfterSave(() => press('保存'))
  const stored = async () => {
    const { name, hierarchy: levels } = await call(getRebalancePlan, { id })
    return [name, levels.length]
  }
  expect(await stored()).toEqual(['养老', 2])
  await press('上一步')
  await press('移除第 2 级')
  await press('下一步')
  await page.get('input').setValue('我的方案')
  await press('保存')
  await settle(3000)
  expect(await stored()).toEqual(['我的方案', 1])
})

test('suggests an unused name, until the user types one', async () => {
  await addPlan()
  page = await openPage('subpages/rebalance/create/wizard', Wizard)
  await settle(1000)
  await press('第 1 级')
  await press('资产大类')
  await press('下一步')
  const shownName = () => page.get('input').element.value
  expect(shownName()).toBe('我的方案 2')
  await page.get('input').setValue('')
  await addPlan()
  await settle(1000)
  expect(shownName()).toBe('')
})
