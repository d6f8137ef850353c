import type { StatementParseResult } from '@/api/imports'
import type { ImportRow } from './importRows'

/** The result of comparing the statement's rows with its summary. `mask` hides amounts. */
export function summaryCheckText(
  { rows, summary_check: check }: StatementParseResult,
  mask: (text: string) => string,
): string {
  const { declared, consistent, mismatch } = check ?? {}
  if (declared && consistent) return `✓ 已校验：${rows.length} 行，与 AI 汇总一致`
  if (!declared || !mismatch?.length) return '本次未做完整性校验，请自行核对行数'
  const differences = mismatch.map((text) =>
    text.includes('合计') ? text.split('，').map(mask).join('，') : text,
  )
  return `⚠ ${differences.join('；')}`
}

export function statementNotices(
  { unmatched_codes: others, stats }: StatementParseResult,
  rows: ImportRow[],
): string[] {
  const same = rows.filter(({ isDuplicate }) => isDuplicate).length
  const income = rows.filter(({ isIncome }) => isIncome).length
  const foreign = others.reduce((sum, { count }) => sum + count, 0)
  const dropped = [
    stats?.ignored_non_trade && `${stats.ignored_non_trade} 条非交易记录`,
    stats?.money_fund_income_count && `${stats.money_fund_income_count} 条货基收益结转`,
  ].filter(Boolean)
  return [
    same && `有 ${same} 笔可能和已有记录重复，默认未勾选；如确认非重复，可手动勾选导入。`,
    income && `有 ${income} 笔疑似货币基金每日收益结转（金额小、净值恒为 1.0000），默认未勾选。`,
    others.length && `另检测到 ${others.length} 只未选择的基金共 ${foreign} 条记录，已忽略`,
    dropped.length && `已自动过滤 ${dropped.join('、')}`,
  ].filter((text): text is string => Boolean(text))
}
