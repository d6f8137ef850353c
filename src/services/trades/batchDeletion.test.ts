import { expect, test } from 'vitest'
import type { Transaction } from '@/api/trades'
import { deletionQuestion } from './batchDeletion'

const buy: Transaction = {
  id: 't',
  asset_id: 'a',
  portfolio_id: 'p',
  type: 'buy',
  date: '2026-03-02T00:00:00',
}
const simple = { ...buy, is_simple: true }
const after = '删除后持仓、成本、累计收益、年化收益将按剩余记录重新计算。此操作无法恢复。'

test.each<[string, Transaction[], string]>([
  ['of its own', [buy], ''],
  [
    'of several kinds',
    [{ ...buy, type: 'calibration' }, simple, simple],
    '其中含 1 个基准点、2 笔简易补录。',
  ],
  [
    'that other holdings know too',
    [buy, { ...buy, linked_role: 'main' }],
    '1 笔已关联对手交易，删除将同时移除关联交易。',
  ],
])('before many are deleted, what goes %s is named', (_, entries, note) => {
  expect(deletionQuestion(entries).content).toBe(note + after)
})
