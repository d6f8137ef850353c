import { afterEach, beforeEach, expect, test } from 'vitest'
import { createRebalancePlan, getRebalancePlan, savePlanTargets, type PlanNode } from '@/api/rebalancing'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage, press } from '../../../tests/openPage'
import { breakConnectionAfterSave, closeApp, openApp, settle } from '../../../tests/signedInApp'
import TargetSetting from './target-setting.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

const level = (field: string, name: string) => ({ source: 'system', field, tag_type_id: null, name })

async function openTargets(targets: Record<string, number>) {
  const hierarchy = [level('asset_category', '资产大类'), level('invest_market', '投资市场')]
  const plan = { name: '攻守', hierarchy, scope: { mode: 'all' }, source: 'custom', template_id: null }
  const created = await call(createRebalancePlan, { body: { ...plan, targets } as never })
  const id = (created.id ?? created.plan?.id)!
  const page = await openPage(`subpages/rebalance/target-setting?planId=${id}`, TargetSetting)
  await settle(1000)
  return {
    type: (name: string, target: string) => page.get(`[aria-label="${name}目标"]`).setValue(target),
    /** The top-level categories on screen. */
    categories: () => page.findAll('.group > .target-node > .row b').map((name) => name.text()),
    setElsewhere: (others: Record<string, number>) =>
      request({ url: savePlanTargets.path.replace(':id', id), method: 'PUT', data: { targets: others } }),
    async save() {
      await press('保存')
      await settle(1000)
      const { tree } = await call(getRebalancePlan, { id })
      const within = (nodes: PlanNode[]): [string, number][] =>
        nodes.flatMap(({ name, target_ratio, children = [] }) => [
          ...(target_ratio ? [[name, target_ratio] as [string, number]] : []),
          ...within(children),
        ])
      return Object.fromEntries(within(tree))
    },
    close: () => page.unmount(),
  }
}

test('keeps a target that another device has set when this one sets others', async () => {
  const form = await openTargets({ 股票类: 50, 债券类: 20 })
  await form.type('股票类', '60')
  await form.setElsewhere({ 股票类: 50, 债券类: 30 })
  expect(await form.save()).toEqual({ 股票类: 60, 债券类: 30 })
  form.close()
})

test('keeps the field of a category without assets while its target is cleared', async () => {
  const form = await openTargets({ 股票类: 50, 债券类: 20 })
  await form.type('股票类', '')
  await form.type('股票类', '40')
  expect(await form.save()).toEqual({ 股票类: 40, 债券类: 20 })
  form.close()
})

test('lists a category without assets while it counts, also if others are hidden again', async () => {
  const form = await openTargets({ 股票类: 50 })
  await press('显示无资产分类')
  await form.type('债券类', '20')
  await press('显示无资产分类')
  expect(form.categories()).toEqual(['股票类', '债券类'])
  await form.type('债券类', '')
  await form.type('债券类', '30')
  expect(await form.save()).toEqual({ 股票类: 50, 债券类: 30 })
  form.close()
})

test('after a lost response, saves targets that are changed back', async () => {
  const form = await openTargets({ 股票类: 50, 债券类: 20 })
  await form.type('股票类', '60')
  await form.type('债券类', '10')
  await breakConnectionAfterSave(() => press('保存'))
  await form.type('股票类', '50')
  await form.type('债券类', '20')
  expect(await form.save()).toEqual({ 股票类: 50, 债券类: 20 })
  form.close()
})

test('reports a conflict if another device has set targets of subcategories, and then saves what is shown', async () => {
  const form = await openTargets({ 股票类: 50, 债券类: 20 })
  await form.type('股票类', '60')
  await form.setElsewhere({ 债券类: 20, '股票类.A股': 15, '股票类.美股': 10 })
  const elsewhere = { 债券类: 20, 股票类: 25, A股: 15, 美股: 10 }
  expect(await form.save()).toEqual(elsewhere)
  expect(openLayers.dialogs[0]?.content).toContain('「股票类」和它的下级')
  await press('知道了')
  await form.type('债券类', '30')
  expect(await form.save()).toEqual({ ...elsewhere, 债券类: 30 })
  form.close()
})
