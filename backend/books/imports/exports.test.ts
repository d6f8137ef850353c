import { read, utils, type WorkSheet } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { expectConsole } from '../../../tests/expectConsole'
import { openTestAccount } from '../../accounts/testAccount'
import { writeWorkbook, type Sheet } from '../../spreadsheets/writeWorkbook'
import { assetRecord, recordSources } from '../assets/assetRecord'
import { createHolding } from '../assets/creation'
import { bookCash, ensureCashAccount } from '../cash/cash'
import { addLiability, readRepayment, repay } from '../liabilities/liabilities'
import { savePlan } from '../liabilities/repaymentPlans'
import { deliverExport, exportSheets } from './exports'

const sent = { email: 'owner@example.com', end_date: '2026-12-22' }

/** Reads the file like a spreadsheet program: rows by column title, dates as dates. */
function open(sheets: Sheet[]) {
  const book = read(writeWorkbook(sheets), { cellDates: true, UTC: true })
  const rows = (sheet: WorkSheet) => utils.sheet_to_json<Record<string, unknown>>(sheet, { UTC: true })
  return Object.fromEntries(book.SheetNames.map((name) => [name, rows(book.Sheets[name]!)]))
}

test('a spreadsheet shows the same figures for a holding as its card, in its settlement currency', () => {
  const account = openTestAccount()
  const first = { first_tx_date: '2026-02-02', first_tx_price: 40, first_tx_quantity: 100, first_tx_fee: 0 }
  for (const is_hk_connect of [true, false]) {
    const body = { portfolio_id: 'p', system_asset_id: 'hk-09812', add_mode: 'transaction', ...first }
    createHolding(account, { ...body, is_hk_connect, alias: '=1+1' })
  }
  const asked = { ...sent, include_holdings: true, include_transactions: true }
  const { 当前持仓快照: said, 交易流水记录: trades, ...others } = open(exportSheets(account, asked))
  const sources = recordSources(account)
  const cards = account.book
    .holdings()
    .map((holding) => assetRecord(holding, account.book.valuation(holding), sources))
  expect(said).toMatchObject(
    cards.map(({ original_amount, original_cost_price, position_currency, position_pnl }) => ({
      资产: '=1+1',
      代码: '09812',
      成本价: original_cost_price,
      市值: original_amount,
      收益币种: position_currency,
      持仓收益: position_pnl,
    })),
  )
  expect(said!.map((row) => row['收益币种'])).toEqual(['CNY', 'HKD'])
  const paid = account.book.holdings().flatMap(({ id }) => account.book.entries(id))
  expect(trades).toMatchObject(
    paid.map(({ amount }) => ({ 金额: 4000, 币种: 'HKD', '金额（人民币）': amount })),
  )
  expect(others).toEqual({})
})

test('exports cash, debts and their transactions with dates and amounts, if chosen', () => {
  const account = openTestAccount()
  const move = { direction: 'in', amount: 500, entry_date: '2026-03-02', entry_type: 'deposit' } as const
  bookCash(account, ensureCashAccount(account, 'CNY'), move)
  const loan = { name: '房贷', liability_type: 'mortgage', principal: 10_000, annual_rate: 0.031 }
  const { id } = addLiability(account, { ...loan, start_date: '2026-01-05' })
  repay(account, id, readRepayment(account, { amount: 1000, interest_amount: 20, txn_date: '2026-02-05' }))
  savePlan(account, id, {
    plan_mode: 'fixed',
    day_of_month: 5,
    monthly_amount: 1000,
    start_date: '2027-01-05',
  })

  const now = open(exportSheets(account, { ...sent, include_holdings: true }))
  expect(now).toMatchObject({
    现金账户: [{ 币种: 'CNY', 余额: 500 }],
    负债: [
      { 名称: '房贷', 类型: '房贷', 剩余应还: 9020, '年利率（%）': 3.1, 起始日期: new Date('2026-01-05') },
    ],
    还款计划: [{ 负债: '房贷', 每月金额: 1000, 状态: '进行中' }],
  })
  const moves = { ...sent, start_date: '2026-02-01', include_transactions: true, include_net_worth: true }
  const { 现金流水, 负债流水, 快照数据 } = open(exportSheets(account, moves))
  expect(现金流水).toEqual([{ 日期: new Date('2026-03-02'), 类型: '转入', 金额: 500, 币种: 'CNY' }])
  expect(负债流水).toMatchObject([
    { 日期: new Date('2026-02-05'), 类型: '还款', 其中利息: 20, 剩余应还: 9020 },
  ])
  expect(快照数据!.at(-1)).toEqual({
    日期: new Date('2026-12-22'),
    '总资产（人民币）': 500,
    '总负债（人民币）': 9020,
    '净资产（人民币）': -8520,
  })
})

test('exports the total of every day since the first record', () => {
  let today = '2025-12-22'
  const account = openTestAccount(() => today)
  createHolding(account, { portfolio_id: 'p', is_custom: true, name: '活期', original_amount: 100 })
  today = '2026-12-22'
  const [sheet] = exportSheets(account, { ...sent, include_net_worth: true })
  expect([sheet!.rows.length, sheet!.rows[0], sheet!.rows.at(-1)]).toEqual([
    366,
    ['2025-12-22', 100, 0, 100],
    ['2026-12-22', 100, 0, 100],
  ])
})

test.each([true, false])('keeps a spreadsheet for the user if the email is returned: %s', async (isThere) => {
  expectConsole('An export could not be mailed')
  const account = openTestAccount()
  const user = { id: account.id, nick_name: '', avatar_url: '', bio: '', phone: '', email: '' }
  account.put('users', account.id, { ...user, open_id: '', apple_id: '', role: 'user', since: '2026-12-22' })
  deliverExport(account, sent, new Uint8Array(3), () => Promise.reject(new Error('down')))
  if (!isThere) account.remove('users', account.id)
  await new Promise(setImmediate)
  expect([account.count('export_files'), account.count('notifications')]).toEqual(isThere ? [1, 1] : [0, 0])
})

test('only mails have to be a minute apart, not exports that the user downloads', () => {
  const account = openTestAccount()
  const deliver = (sendMail?: () => Promise<void>) =>
    deliverExport(account, sent, new Uint8Array(3), sendMail)
  expect([deliver().file?.size, deliver().file?.size]).toEqual([3, 3])
  const sendMail = () => Promise.resolve()
  expect(deliver(sendMail)).toEqual({})
  expect(() => deliver(sendMail)).toThrow('导出太频繁')
})
