import { createHash } from 'node:crypto'
import type { EAccountHolding, EAccountParseResult } from '../../../src/api/imports'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readText, type Body } from '../../input/body'
import { isCurrency } from '../../market/currencies'
import { instruments, type Instrument } from '../../market/instruments'
import { isMoneyMarketFund, newestPrice } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { SheetRows } from '../../spreadsheets/readWorkbook'
import { groupBy } from '../groupBy'
import { bareCode, readCode, readHoldingTable, type Cells } from './holdingTable'
import { beginImport, duplicateStatus } from './importRecords'
import { findTraded, matchesNameAndPrice } from './namedInstrument'
import { readWrittenDate, readWrittenNumber } from './textValues'

const maxFileSize = 10 * 1024 * 1024

const currencyCodes: Record<string, string> = {
  人民币: 'CNY',
  人民币元: 'CNY',
  美元: 'USD',
  港币: 'HKD',
  港元: 'HKD',
}
const maxNameLength = 60

export function readFileBody(body: Body): Buffer {
  const content = Buffer.from(readText(body.file_base64, '文件', maxFileSize * 2), 'base64')
  if (!content.length) fail(422, '文件内容为空')
  if (content.length > maxFileSize) fail(413, '文件大小不能超过 10MB')
  return content
}

/** Reads the holdings in a file that the official fund account app exports, or in a similar one. */
export function parseEAccount(account: Account, body: Body, sheets: SheetRows[]): EAccountParseResult {
  const lines = readHoldingTable(sheets)
  if (!lines) fail(422, '没有找到「基金代码」这一列，请使用基金E账户App导出的原始文件')
  const funds = openFunds(account)
  const items = lines
    .filter(isHolding)
    .map((cell, index) => readHolding(account, cell, index + 1, body.portfolio_id, funds))
  if (!items.length) fail(422, '文件里没有持仓')

  const digest = createHash('sha256').update(readFileBody(body)).digest('hex')
  const before = account
    .list('import_records')
    .findLast((one) => one.digest === digest && one.status === 'completed')
  const file_name = readText(body.file_name, '文件名', 200)
  const failed_codes = items
    .filter(({ match_status }) => match_status === 'failed')
    .map(({ code, name, fail_reason }) => ({ code, name, reason: fail_reason }))
  const auto_created_codes = [...funds.created.values()].map(({ code }) => code)
  const details = { source: 'e_account', file_name, total_count: items.length, digest, failed_codes }
  const record = beginImport(account, { ...details, auto_created_codes })
  const countStatus = (status: string) => items.filter(({ match_status }) => match_status === status).length
  return {
    import_record_id: record.id,
    duplicate_hint: {
      is_duplicate_file: Boolean(before),
      previous_record: before ? { imported_at: before.completed_at?.replace('T', ' ') } : null,
    },
    summary: {
      total: items.length,
      matched: countStatus('matched'),
      auto_created: countStatus('auto_created'),
      failed: countStatus('failed'),
      duplicates_in_user_assets: items.filter(
        ({ duplicate_portfolio_id: id }) => id && id === body.portfolio_id,
      ).length,
    },
    sales_orgs: [...new Set(items.map(({ sales_org = '' }) => sales_org))].filter(Boolean),
    items,
  }
}

/** Whether a row is a holding, not a total or a note below the table. */
function isHolding(cell: Cells): boolean {
  if (readCode(cell('code'))) return true
  const isTotal = /合计|总计|小计|^总/.test(cell('code') + cell('name'))
  const isNumber = (column: 'shares' | 'amount') => readWrittenNumber(cell(column)) !== undefined
  return !isTotal && cell('name') !== '' && (isNumber('shares') || isNumber('amount'))
}

function readHolding(
  account: Account,
  cell: Cells,
  row_index: number,
  portfolioId: unknown,
  funds: Funds,
): EAccountHolding {
  const shares = readWrittenNumber(cell('shares')) ?? null
  const amount = readWrittenNumber(cell('amount')) ?? null
  const unitPrice = shares && amount && amount > 0 ? round(amount / shares, 4) : null
  const nav = readWrittenNumber(cell('nav')) ?? unitPrice
  const traded = findTraded({ name: cell('name'), code: bareCode(cell('code')), nav }, account.today)
  const written = currencyCodes[cell('currency')] ?? cell('currency').toUpperCase()
  const currency = written || (traded?.currency ?? 'CNY')
  const code = traded?.code ?? readCode(cell('code')) ?? ''
  const dayIn = (column: 'heldOn' | 'navDate') => {
    const date = readWrittenDate(cell(column)) ?? ''
    return date <= account.today ? date : ''
  }
  const row: EAccountHolding = {
    row_index,
    code,
    name: cell('name').slice(0, maxNameLength),
    sales_org: cell('org'),
    trade_account: cell('account'),
    shares,
    held_on: dayIn('heldOn'),
    currency,
    amount,
    nav,
    nav_date: dayIn('navDate'),
    match_status: 'failed',
  }
  const withReason = (fail_reason: string) => ({ ...row, fail_reason })
  if (!code) return withReason('没有读到基金代码')
  if (!shares || shares <= 0) return withReason(shares === 0 ? '份额为 0，没有持仓' : '没有读到持有份额')
  if (!isCurrency(currency)) return withReason(`暂不支持币种「${currency}」`)
  const fund = funds.find(row, traded)
  if (!fund) return withReason('没有读到净值，这只基金无法计价')
  return { ...row, ...matched(account, fund, row, portfolioId, funds) }
}

interface Funds {
  find(row: EAccountHolding, traded: Instrument | undefined): Instrument | undefined
  held(fund: Instrument): Holding[]
  /** The funds that this file added, by id. */
  created: Map<string, Instrument>
}

/** The funds of the catalogue and the user's own. An unknown fund is added with its price in the file. */
function openFunds({ book, newId, today }: Account): Funds {
  const instrumentsByKey = new Map<string, Instrument>()
  const keyOf = ({ code, currency }: { code: string; currency?: string }) => `${code} ${currency}`
  for (const one of [...book.ownFunds(), ...instruments]) {
    if (one.type === 'fund' && !one.exchangeTraded) instrumentsByKey.set(keyOf(one), one)
  }
  const created: Funds['created'] = new Map()
  const holdings = groupBy(book.holdings(), ({ system_asset_id }) => system_asset_id ?? '')
  return {
    created,
    held: ({ id }) => holdings.get(id) ?? [],
    find(row, traded) {
      const { code, currency = 'CNY', nav, nav_date } = row
      const numbered = instrumentsByKey.get(keyOf(row))
      const fund = numbered && matchesNameAndPrice(numbered, row, today) ? numbered : (traded ?? numbered)
      if (fund && !fund.knownPrices) return fund
      const prices = nav && nav > 0 ? [{ date: nav_date || today, price: nav }] : []
      if (!fund && !prices.length) return undefined
      const name = fund?.name ?? (row.name || `基金${code}`)
      const id = fund?.id ?? `own-${newId()}`
      const listed = book.saveFund({ id, code, name, currency, knownPrices: prices })
      instrumentsByKey.set(keyOf(row), listed)
      if (!fund || created.has(fund.id)) created.set(listed.id, listed)
      return listed
    },
  }
}

function matched(
  account: Account,
  fund: Instrument,
  { shares, nav, amount, nav_date, name }: EAccountHolding,
  portfolioId: unknown,
  funds: Funds,
): Partial<EAccountHolding> {
  const quote = newestPrice(fund, account.today)
  return {
    match_status: funds.created.has(fund.id) ? 'auto_created' : 'matched',
    fail_reason: '',
    name: name || fund.name,
    system_asset_id: fund.id,
    is_money_fund: isMoneyMarketFund(fund),
    // If the file contains no price, the latest one is used.
    nav: nav ?? quote.price,
    nav_date: nav_date || quote.date,
    amount: amount ?? round(shares! * (nav ?? quote.price), 2),
    ...duplicateStatus(funds.held(fund), portfolioId),
  }
}
