import type { ExportRequest } from '@/api/imports'
import { formatDate } from '@/utils/format'

export const exportContents = [
  { value: 'holdings', label: '当前持仓快照' },
  { value: 'transactions', label: '交易流水记录' },
  { value: 'net_worth', label: '快照数据' },
] as const
export type ExportContent = (typeof exportContents)[number]['value']

export const exportRanges = [
  { value: '1m', label: '最近1个月', months: 1 },
  { value: '3m', label: '最近3个月', months: 3 },
  { value: '6m', label: '最近6个月', months: 6 },
  { value: '1y', label: '最近1年', months: 12 },
  { value: 'all', label: '全部', months: 0 },
] as const
export type ExportRange = (typeof exportRanges)[number]['value']

export function emailProblem(email: string): string {
  if (!email) return '请输入合法的接收邮箱'
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? '' : '邮箱格式不正确'
}

/** If the earlier month is too short, the date is in the following month. */
function monthsBefore(today: string, months: number): string {
  const [year = 0, month = 0, day = 0] = today.split('-').map(Number)
  return formatDate(new Date(year, month - 1 - months, day))
}

export function exportRequest(
  email: string,
  contents: ExportContent[],
  range: ExportRange,
  today: string,
): ExportRequest {
  const { months } = exportRanges.find(({ value }) => value === range)!
  return {
    email,
    include_holdings: contents.includes('holdings'),
    include_transactions: contents.includes('transactions'),
    include_net_worth: contents.includes('net_worth'),
    ...(months && { start_date: monthsBefore(today, months), end_date: today }),
  }
}
