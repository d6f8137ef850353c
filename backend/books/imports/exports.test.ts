import { expect, test } from 'vitest'
import { openTestAccount } from '../../testAccount'
import { assetRecord, recordSources } from '../assets/assetRecord'
import { createHolding } from '../assets/creation'
import { exportBooks } from './exports'
import { readSheet } from './spreadsheet'

const sent = { email: 'owner@example.com', end_date: '2026-12-22' }

test('a workbook says of a holding what its card says, in the currency in which it is settled', () => {
  const account = openTestAccount()
  const first = { first_tx_date: '2026-02-02', first_tx_price: 40, first_tx_quantity: 100, first_tx_fee: 0 }
  for (const is_hk_connect of [true, false]) {
    const body = { portfolio_id: 'p', system_asset_id: 'hk-09812', add_mode: 'transaction', ...first }
    createHolding(account, { ...body, is_hk_connect, alias: '=1+1' })
  }
  const [head, ...rows] = readSheet(exportBooks(account, { ...sent, include_holdings: true }).content)
  const said = rows.map((row) => Object.fromEntries(head!.map((name, place) => [name, row[place]])))
  const sources = recordSources(account)
  const cards = account.book
    .holdings()
    .map((holding) => assetRecord(holding, account.book.valuation(holding), sources))
  expect(said).toMatchObject(
    cards.map(({ original_amount, position_currency, position_pnl }) => ({
      ...{ 资产: '=1+1', 市值: String(original_amount) },
      ...{ 收益币种: position_currency, 持仓收益: String(position_pnl) },
    })),
  )
  expect(said.map((row) => row['收益币种'])).toEqual(['CNY', 'HKD'])
})

test('a workbook has the total of every day, however long ago the books began', () => {
  let today = '2025-12-22'
  const account = openTestAccount(() => today)
  createHolding(account, { portfolio_id: 'p', is_custom: true, name: '活期', original_amount: 100 })
  today = '2026-12-22'
  const [head, ...rows] = readSheet(exportBooks(account, { ...sent, include_net_worth: true }).content)
  expect(head).toEqual(['日期', '总资产（人民币）'])
  expect([rows.length, rows[0], rows.at(-1)]).toEqual([366, ['2025-12-22', '100'], ['2026-12-22', '100']])
})
