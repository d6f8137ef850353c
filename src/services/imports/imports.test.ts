// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { SystemAsset } from '@/api/catalogue'
import { noCounts, type EAccountHolding, type ImportRecord } from '@/api/imports'
import { classifyImportFailure, getImportErrorMessage, normalizeImportFileName } from './attempts'
import { buildEAccountResultRows, confirmedHoldings, importFileProblem } from './eAccount'
import { emailProblem, exportRequest } from './exports'
import { importDetail, importTime, isExpired, isResumable } from './history'
import { countRows, pruneImportResults, readImportResult, saveImportResult } from './results'
import {
  applyPickedAsset,
  buildVisionConfirmItems,
  fillByPrice,
  isImportRowReady,
  markDuplicateRows,
  normalizeVisionItem,
  recomputeVisionRow,
} from './visionRows'

test('refuses a file with a reason, by its name and its actual size', () => {
  expect(importFileProblem('持仓.XLSX', 1)).toBe('')
  expect(importFileProblem('持仓.csv', 1)).toContain('仅支持')
  expect(importFileProblem('持仓.xls', 10_485_761)).toContain('10MB')
  expect(importFileProblem('持仓.xls', 0)).toBe('文件内容为空')
  expect([normalizeImportFileName(' a.xls '), normalizeImportFileName(' ')]).toEqual([
    'a.xls',
    '未命名文件.xlsx',
  ])
})

test('names failures for the usage statistics and explains them, never as "[object Object]"', () => {
  const kinds = [400, 408, 413, 422, 429, 503, 404].map((statusCode) => classifyImportFailure({ statusCode }))
  expect(kinds.join(' ')).toBe('validation timeout file_too_large no_rows rate_limited upstream unknown')
  expect(classifyImportFailure({ errMsg: 'x' }, 'file_format')).toBe('unknown')
  const told = [{ detail: '太大' }, { detail: { message: '太多' } }, { detail: [{ msg: 'x' }] }]
  expect(told.map((data) => getImportErrorMessage({ data }))).toEqual(['太大', '太多', '导入失败，请重试'])
})

const fund = (row_index: number, more: Partial<EAccountHolding> = {}): EAccountHolding => ({
  row_index,
  code: `00000${row_index}`,
  name: `基金${row_index}`,
  match_status: 'matched',
  shares: 10,
  nav: 1,
  amount: 10,
  ...more,
})

test('shows the result of each row in a file', () => {
  const items = [
    fund(0),
    fund(2, { duplicate_portfolio_id: 'p' }),
    fund(3, { match_status: 'failed' }),
    fund(4),
  ]
  const sent = [items[0]!, items[1]!, items[3]!]
  expect(confirmedHoldings(sent, 'p').map((row) => row.duplicate_action)).toEqual(['skip', 'create', 'skip'])
  const results = [{ success: true } as never, { row_index: 2, success: false, error: '组合已满' }]
  const rows = buildEAccountResultRows({ items }, sent, { results, skipped_count: 1 })
  expect(rows.map(({ row_index, error }) => [row_index, error])).toEqual([
    ...[
      [3, '资产未能入库'],
      [2, '组合已满'],
      [4, ''],
      [0, ''],
    ],
  ])
  expect(countRows(rows, 5)).toEqual({
    total_count: 5,
    imported_count: 1,
    skipped_count: 2,
    failed_count: 2,
  })
  expect(buildEAccountResultRows({ items }, sent, {})).toEqual([])
})

test("shows this device's data about an import, and never calls it finished without a result", () => {
  vi.useFakeTimers({ now: new Date('2026-12-22T20:00:00+08:00') })
  const record = (more: Partial<ImportRecord>): ImportRecord => ({
    id: 'r',
    source: 'vision_screenshot',
    status: 'parsing',
    create_time: '2026-12-22T07:30:00',
    ...noCounts,
    ...more,
  })
  const changed = Date.now() - 11 * 3_600_000
  expect([isExpired(record({})), isExpired(record({}), changed), isResumable(record({}), changed)]).toEqual([
    ...[true, false, true],
  ])
  // The draft is on another device.
  expect(isResumable(record({ create_time: '2026-12-22T19:00:00' }))).toBe(false)
  expect(importTime('2026-12-22T07:30:00')).toMatch(/^2026-12-2\d \d\d:30$/)

  const result = { record_id: 'r', channel: 'e_account', portfolio_id: 'p', portfolio_name: '家' } as const
  const counts = { total_count: 3, imported_count: 3, skipped_count: 0, failed_count: 0 }
  saveImportResult({ ...result, ...counts, file_name: 'a.xlsx', rows: [] }, 'me')
  expect(readImportResult('r', 'someone else')).toBeUndefined()
  const local = readImportResult('r', 'me')
  const completed = record({ status: 'completed', failed_count: 2, imported_count: 1 })
  expect(importDetail(local, completed)).toMatchObject({ headline: '已导入 3 项' })
  // An import from pictures without any holdings has no failed rows.
  expect(importDetail(undefined, record({ status: 'failed' }))).toMatchObject({ headline: '导入失败' })
  expect(importDetail(undefined, completed)).toMatchObject({
    headline: '导入完成，1 项成功',
    badge: { text: '部分失败' },
  })
  expect(importDetail(undefined, undefined)).toMatchObject({ isKnown: false, badge: undefined })

  for (let number = 0; number < 25; number++) {
    vi.advanceTimersByTime(1000)
    saveImportResult({ ...result, ...counts, record_id: `n${number}`, file_name: '', rows: [] }, 'me')
  }
  pruneImportResults('me')
  expect([readImportResult('n4', 'me'), readImportResult('n5', 'me')?.record_id]).toEqual([undefined, 'n5'])
  vi.useRealTimers()
})

const share: SystemAsset = {
  id: 'hk',
  name: '港股',
  code: '00700',
  type: 'stock_hk',
  market: '港股',
  currency: 'HKD',
}

test("completes a holding from a picture with the current price, in the asset's currency", () => {
  const read = normalizeVisionItem({ row_index: 1, name: '某股', market_value: '36,800', amount: 36800 })
  expect(read).toMatchObject({ market_value: 36800, row_state: 'need_asset', selected: false })
  const matched = applyPickedAsset(read, share, 1 / 0.92)
  expect(matched).toMatchObject({ currency: 'HKD', market_value: 40000, row_state: 'need_quantity' })
  // A stock's price changes during the day, so its quantity can't be calculated; a fund has one price per day.
  expect(recomputeVisionRow(fillByPrice(matched, 400))).toMatchObject({
    quantity: null,
    row_state: 'need_quantity',
  })
  const ownFund = applyPickedAsset(read, { ...share, id: 'fund', type: 'fund' }, 1 / 0.92)
  const priced = recomputeVisionRow(fillByPrice(ownFund, 400, '2026-12-21'))
  expect(priced).toMatchObject({ quantity: 100, nav: 400, row_state: 'ready', confidence: 'medium' })

  // The quantity was calculated with the price of the other asset.
  const other = applyPickedAsset(priced, { ...share, id: 'other' }, 1, 'p')
  expect(other).toMatchObject({ quantity: null, derived_nav: null, blocked: true, selected: false })

  // The value is calculated with the current price, not with the cost.
  const bought = { row_index: 2, system_asset_id: 'a', quantity: 100, cost_price: 1.25 }
  const unpriced = recomputeVisionRow(normalizeVisionItem(bought))
  expect(unpriced).toMatchObject({ amount: null, row_state: 'need_amount' })
  const whole = recomputeVisionRow(fillByPrice(unpriced, 1.5))
  expect(whole).toMatchObject({ amount: 150, nav: 1.5, row_state: 'ready', quantity_derived: false })

  const selected = { ...whole, selected: true, duplicate_portfolio_id: 'p' }
  const held = markDuplicateRows([selected, { ...selected, blockedConfirmed: true }], 'p')
  expect(held.map((row) => row.selected)).toEqual([false, true])
  expect(isImportRowReady(held[0]!)).toBe(false)
  expect(buildVisionConfirmItems([{ ...held[0]!, blockedConfirmed: true }], 'p')).toMatchObject([
    { duplicate_action: 'create', shares: 100, amount: 150, cost_price: 1.25, nav_date: null },
  ])
})

test.each([
  ['栖梧酒业（609118）', '栖梧酒业', null],
  ['远帆美国大型股500指...', '远帆美国大型股500指数人民币A', null],
  ['孩子的教育金', '远帆美国大型股500指数人民币A', '孩子的教育金'],
  ['', '栖梧酒业', null],
])('with "%s" for %s uses the alias %s', (name, system_asset_name, alias) => {
  const row = normalizeVisionItem({ row_index: 1, name, system_asset_id: 'a', system_asset_name })
  expect(buildVisionConfirmItems([row], 'p')).toMatchObject([{ alias }])
})

test("describes an export's contents and dates", () => {
  expect(['', 'a@b', 'a b@c.d', 'a@b.c'].map(emailProblem)).toEqual([
    ...['请输入合法的接收邮箱', '邮箱格式不正确', '邮箱格式不正确', ''],
  ])
  expect(exportRequest('a@b.c', ['holdings'], '6m', '2026-08-31')).toEqual({
    email: 'a@b.c',
    include_holdings: true,
    include_transactions: false,
    include_net_worth: false,
    start_date: '2026-03-03',
    end_date: '2026-08-31',
  })
  expect(exportRequest('a@b.c', [], 'all', '2026-08-31')).not.toHaveProperty('start_date')
})
