import { expect, test } from 'vitest'
import { statusSummary, waitingGroups } from './updateStatus'

test.each([
  [[0, 3, 0], '暂无可统计的资产', '添加资产后，这里会说明每天净值的更新机制'],
  [[12, 9, 3], '3 个资产暂未更新', '共 12 个系统资产，已更新 9 个'],
  [[5, 5, 0], '所有资产都已更新', '共 5 个系统资产，已更新 5 个'],
] as const)('describes %o assets', ([total_count, updated_count, pending_count], title, note) => {
  const status = { total_count, updated_count, pending_count, pending_assets: [] }
  expect(statusSummary(status)).toEqual({ title, note })
})

test('groups assets by reason, known reasons first', () => {
  const assets = ['awaiting_quote', 'halted', 'new_asset', 'merged', 'halted', ''].map((reason, index) => ({
    asset_id: `${index}`,
    asset_name: '',
    asset_code: '',
    portfolio_id: '',
    portfolio_name: '',
    reason,
  }))
  const found = waitingGroups(assets).map(({ title, assets: own }) => [
    title,
    own.map(({ asset_id }) => asset_id),
  ])
  expect(found).toEqual([
    ['刚添加的资产', ['2']],
    ['行情还没更新到', ['0', '5']],
    ['其他原因', ['1', '4']],
    ['其他原因', ['3']],
  ])
})
