import { expect, test } from 'vitest'
import { createRebalancePlan, getRebalancePlan } from '@/records/rebalancing'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../tests/signedInApp'
import TargetSetting from './target-setting.vue'

test('a target that another phone has set stays when this one sets others', async () => {
  await openApp('2026-03-04')
  const level = { source: 'system', field: 'asset_category', tag_type_id: null, name: '资产大类' } as const
  const before = { 股票类: 50, 债券类: 20 }
  const how = {
    name: '攻守',
    hierarchy: [level],
    scope: { mode: 'all' },
    source: 'custom',
    template_id: null,
  }
  const created = await call(createRebalancePlan, { body: { ...how, targets: before } as never })
  const id = (created.id ?? created.plan?.id)!
  const page = await openPage(`subpages/rebalance/target-setting?planId=${id}`, TargetSetting)
  await settle(1000)
  await page.get('[aria-label="股票类目标"]').setValue('60')
  await request({
    url: `/rebalance/plans/${id}/targets`,
    method: 'PUT',
    data: { targets: { ...before, 债券类: 30 } },
  })
  await press('保存')
  await settle(1000)
  const { tree } = await call(getRebalancePlan, { id })
  const targets = tree.filter(({ target_ratio }) => target_ratio).map((one) => [one.name, one.target_ratio])
  expect(Object.fromEntries(targets)).toEqual({ 股票类: 60, 债券类: 30 })
  page.unmount()
  closeApp()
})
