import { expect, test } from 'vitest'
import type { StatementParseResult } from '@/api/imports'
import { summaryCheckText } from './statementNotices'

type Check = StatementParseResult['summary_check']
test.each<[string, Check]>([
  ['✓ 已校验：0 行，与 AI 汇总一致', { declared: true, consistent: true }],
  ['⚠ 总行数应为 5，实际 4；****', { declared: true, mismatch: ['总行数应为 5，实际 4', '买入合计应为 9'] }],
  ['本次未做完整性校验，请自行核对行数', { declared: true }],
  ['本次未做完整性校验，请自行核对行数', undefined],
])('%s', (text, summary_check) => {
  const response = { success: true, rows: [], unmatched_codes: [], summary_check }
  expect(summaryCheckText(response, () => '****')).toBe(text)
})
