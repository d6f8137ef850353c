import type { Account } from '../../account'
import { readDate, readText, type Body } from '../../body'
import { fail } from '../../context'
import { findInstrument } from '../../market/instruments'
import { recordSources } from '../assets/assetRecord'
import { mainCurrency, settledIn } from '../display'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { transactionRecord } from '../trades/transactionRecord'
import { getTransactionTypeName } from '../trades/typeNames'
import { wealthTrend } from '../trend'
import { writeWorkbook, type Sheet } from './spreadsheet'

/** Between two exports. */
const pause = 60_000
const lastExport = new WeakMap<Account, number>()

/** The workbook that a user asked for, with the address that it goes to. */
export function exportBooks(
  account: Account,
  body: Body,
): { email: string; name: string; content: Uint8Array } {
  const email = readText(body.email, '邮箱', 200)
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) fail(422, '邮箱格式不正确')
  const now = account.clock.now().getTime()
  if (now - (lastExport.get(account) ?? 0) < pause) fail(429, '导出太频繁，请一分钟后再试')
  const from = body.start_date ? readDate(body.start_date, '开始日期') : '0000-00-00'
  const to = body.end_date ? readDate(body.end_date, '结束日期') : account.today
  const sheets = [
    ...(body.include_holdings === true ? [holdingsSheet(account)] : []),
    ...(body.include_transactions === true ? [transactionsSheet(account, from, to)] : []),
    ...(body.include_net_worth === true ? [worthSheet(account, from, to)] : []),
  ]
  if (!sheets.length) fail(422, '请至少选择一项导出内容')
  lastExport.set(account, now)
  return { email, name: `Velmora-${account.today}.xlsx`, content: writeWorkbook(sheets) }
}

function holdingsSheet(account: Account): Sheet {
  const { book } = account
  const names = new Map(listPortfolios(account).map(({ id, name }) => [id, name]))
  const head = [
    '组合',
    '资产',
    '代码',
    '份额',
    '净值日期',
    '净值',
    '币种',
    '市值',
    '市值（人民币）',
    '收益币种',
    '持仓收益',
    '累计收益',
  ]
  const rows = book.holdings().map((holding) => {
    const { quantity, quote, value, position, cumulative } = book.valuation(holding)
    return [
      ...[names.get(holding.portfolio_id) ?? '', book.nameOf(holding)],
      ...[findInstrument(holding.system_asset_id)?.code ?? '', quantity || null],
      ...[quote?.date ?? '', quote?.price ?? null, holding.original_currency],
      ...[value.own, value.cny, settledIn(holding)],
      ...[position, cumulative].map((profit) => profit?.[holding.is_hk_connect ? 'cny' : 'own'] ?? null),
    ]
  })
  return { name: '当前持仓快照', rows: [head, ...rows] }
}

function transactionsSheet(account: Account, from: string, to: string): Sheet {
  const sources = recordSources(account)
  const head = ['日期', '组合', '资产', '代码', '类型', '份额', '价格', '金额', '手续费', '币种', '备注']
  const rows = account.book
    .holdings()
    .flatMap(({ id }) => account.book.entries(id))
    .filter(({ date }) => date >= from && date <= to)
    .sort((one, other) => one.date.localeCompare(other.date))
    .map((entry) => {
      const record = transactionRecord(entry, sources)
      return [
        ...[entry.date, record.portfolio_name ?? '', record.asset_name ?? '', record.asset_code ?? ''],
        ...[getTransactionTypeName(entry), entry.quantity ?? null, entry.original_price ?? null],
        ...[record.original_amount ?? null, record.original_fee ?? null, entry.original_currency ?? 'CNY'],
        entry.remark ?? '',
      ]
    })
  return { name: '交易流水记录', rows: [head, ...rows] }
}

function worthSheet(account: Account, from: string, to: string): Sheet {
  const currency = mainCurrency(account)
  const columns = currency === 'CNY' ? 2 : 3
  const trend = wealthTrend(account, 'all', currency, false, Infinity)
  const rows = (trend?.dates ?? []).flatMap((date, place) =>
    date >= from && date <= to ? [[date, trend!.cny[place]!, trend!.display[place]!]] : [],
  )
  const head = ['日期', '总资产（人民币）', `总资产（${currency}）`]
  return { name: '快照数据', rows: [head, ...rows].map((row) => row.slice(0, columns)) }
}
