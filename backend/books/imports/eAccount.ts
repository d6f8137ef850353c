import { createHash } from 'node:crypto'
import type { EAccountHolding, EAccountParseResult } from '../../../src/records/imports'
import { readFigure, round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { readText, type Body } from '../../body'
import { fail } from '../../context'
import { instruments, type Instrument } from '../../market/instruments'
import { isMoneyMarketFund, latestQuote } from '../../market/prices'
import { beginImport } from './importRecords'
import { readSheet } from './spreadsheet'

const largestFile = 10 * 1024 * 1024

/** What the columns of such a file are called, in the words of different editions. */
const columns = {
  code: ['基金代码', '产品代码'],
  name: ['基金名称', '产品名称'],
  org: ['销售机构', '销售机构名称'],
  account: ['交易账号', '交易账户', '基金账户'],
  shares: ['持有份额', '基金份额', '份额'],
  nav: ['基金净值', '单位净值', '净值'],
  navDate: ['净值日期', '份额日期'],
  amount: ['资产情况（结算币种）', '资产情况', '市值', '参考市值'],
  currency: ['结算币种', '币种'],
}
type Column = keyof typeof columns

const currencyCodes: Record<string, string> = { 人民币: 'CNY', 美元: 'USD', 港币: 'HKD', 港元: 'HKD' }
const figure = (text: string) => readFigure(text.replaceAll(',', '')) ?? null

/** The funds of a file that the e-account of all sales institutions exports. */
export function parseEAccount(account: Account, body: Body): EAccountParseResult {
  const text = readText(body.file_base64, '文件', largestFile * 2)
  const content = Buffer.from(text, 'base64')
  if (!content.length) fail(422, '文件内容为空')
  if (content.length > largestFile) fail(413, '文件大小不能超过 10MB')
  const rows = readSheet(content)
  const start = rows.findIndex((row) => row.some((cell) => columns.code.includes(cell)))
  if (start < 0) fail(422, '没有找到「基金代码」这一列，请使用基金E账户App导出的原始文件')
  const head = rows[start]!
  const places = Object.fromEntries(
    Object.entries(columns).map(([key, names]) => [key, head.findIndex((cell) => names.includes(cell))]),
  ) as Record<Column, number>
  const items = rows
    .slice(start + 1)
    .map((row) => (key: Column) => row[places[key]] ?? '')
    .filter((cell) => /^\d{1,6}$/.test(cell('code')))
    .map((cell, index) => readHolding(account, cell, index + 1, body.portfolio_id))
  if (!items.length) fail(422, '文件里没有持仓')

  const digest = createHash('sha256').update(content).digest('hex')
  const before = account
    .list('import_records')
    .findLast((one) => one.digest === digest && one.status === 'completed')
  const file_name = readText(body.file_name, '文件名', 200)
  const failed_codes = items
    .filter(({ match_status }) => match_status === 'failed')
    .map(({ code, name, fail_reason }) => ({ code, name, reason: fail_reason }))
  const begun = { source: 'e_account', file_name, total_count: items.length, digest, failed_codes }
  const record = beginImport(account, begun)
  const having = (status: string) => items.filter(({ match_status }) => match_status === status).length
  return {
    import_record_id: record.id,
    duplicate_hint: {
      is_duplicate_file: Boolean(before),
      previous_record: before ? { imported_at: before.completed_at?.replace('T', ' ') } : null,
    },
    summary: {
      total: items.length,
      matched: having('matched'),
      auto_created: 0,
      failed: having('failed'),
      duplicates_in_user_assets: items.filter(({ duplicate_portfolio_id: id }) => id === body.portfolio_id)
        .length,
    },
    sales_orgs: [...new Set(items.map(({ sales_org = '' }) => sales_org))].filter(Boolean),
    items,
  }
}

function readHolding(
  account: Account,
  cell: (key: Column) => string,
  row_index: number,
  portfolioId: unknown,
): EAccountHolding {
  const code = cell('code').padStart(6, '0')
  const fund = instruments.find((one) => one.code === code && !one.exchangeTraded && one.type === 'fund')
  const shares = figure(cell('shares'))
  const row: EAccountHolding = {
    ...{ row_index, code, name: cell('name') || (fund?.name ?? ''), sales_org: cell('org') },
    ...{ trade_account: cell('account'), shares, currency: currencyCodes[cell('currency')] ?? 'CNY' },
    ...{ nav: figure(cell('nav')), nav_date: cell('navDate'), amount: figure(cell('amount')) },
    ...{ match_status: 'failed', fail_reason: '资产目录里没有这只基金' },
  }
  if (!fund) return row
  if (!shares || shares <= 0) return { ...row, fail_reason: '没有读到持有份额' }
  return { ...row, ...matched(account, fund, shares, row, portfolioId) }
}

function matched(
  account: Account,
  fund: Instrument,
  shares: number,
  { nav, amount, nav_date }: EAccountHolding,
  portfolioId: unknown,
): Partial<EAccountHolding> {
  const quote = latestQuote(fund, account.today)
  const same = account.book.holdings().filter(({ system_asset_id }) => system_asset_id === fund.id)
  const held = same.find(({ portfolio_id }) => portfolio_id === portfolioId) ?? same[0]
  return {
    match_status: 'matched',
    fail_reason: '',
    system_asset_id: fund.id,
    is_money_fund: isMoneyMarketFund(fund),
    // Without a value of its own a holding is worth what it is today.
    nav: nav ?? quote.price,
    nav_date: nav_date || quote.date,
    amount: amount ?? round(shares * (nav ?? quote.price), 2),
    duplicate_status: held ? 'exists' : 'none',
    duplicate_asset_id: held?.id ?? null,
    duplicate_portfolio_id: held?.portfolio_id ?? null,
  }
}
