import { expect, test } from 'vitest'
import { openTestAccount } from '../../testAccount'
import { createHolding } from '../assets/creation'
import { parseEAccount } from './eAccount'
import { confirmImport } from './importRecords'
import { writeWorkbook } from './spreadsheet'

const head = [
  '基金代码',
  '基金名称',
  '销售机构',
  '持有份额',
  '基金净值',
  '净值日期',
  '资产情况（结算币种）',
  '结算币种',
]
const file = (rows: (string | number | null)[][]) => {
  const content = writeWorkbook([{ name: '持仓', rows: [['投资者：某人'], head, ...rows, ['合计']] }])
  return Buffer.from(content).toString('base64')
}

test('the funds of a file become holdings: none twice unless it is wanted, and each failure with its reason', () => {
  const account = openTestAccount()
  const held = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 10 })
  const file_base64 = file([
    ['980101', '大盘', '某银行', '1,234.56', 2, '2026-12-21', '2,469.12', '人民币'],
    [980112, '第二只', '某银行', 100, null, null, null, '人民币'],
    ['000001', '不在目录里', '某银行', 5, 1, '2026-12-21', 5, '人民币'],
  ])
  const parse = () => parseEAccount(account, { file_base64, file_name: '持仓.xlsx', portfolio_id: 'p' })
  const parsed = parse()
  expect(parsed.summary).toMatchObject({ total: 3, matched: 2, failed: 1, duplicates_in_user_assets: 1 })
  expect(parsed.items[0]).toMatchObject({ shares: 1234.56, amount: 2469.12, duplicate_asset_id: held.id })

  const [known = {}, fresh = {}]: object[] = parsed.items
    .slice(0, 2)
    .map((row) => ({ ...row, portfolio_id: 'p' }))
  const confirm = (rows: object[]) =>
    confirmImport(account, { import_record_id: parsed.import_record_id, items: rows })
  expect(confirm([{ ...known, duplicate_action: 'skip' }, fresh])).toEqual({
    ...{ imported_count: 1, skipped_count: 1, failed_count: 0 },
    results: [{ row_index: 2, success: true }],
  })
  expect(account.get('import_records', parsed.import_record_id)).toMatchObject({
    ...{ status: 'completed', total_count: 3, imported_count: 1, skipped_count: 1, failed_count: 1 },
    failed_codes: [{ code: '000001', reason: '资产目录里没有这只基金' }],
  })
  expect(() => confirm([fresh])).toThrow('这次导入已经完成')

  const again = parse()
  expect(again.duplicate_hint).toMatchObject({ is_duplicate_file: true })
  const wanted = { ...known, duplicate_action: 'create' }
  confirmImport(account, { import_record_id: again.import_record_id, items: [wanted] })
  const quantities = account.book.holdings().map((holding) => account.book.valuation(holding).quantity)
  expect(quantities.sort((one, other) => one - other)).toEqual([10, 100, 1234.56])
})
