import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Account } from '../accounts/account'
import { openAccounts } from '../accounts/openAccounts'
import { openTestAccount } from '../accounts/testAccount'
import { fillSampleHousehold } from '../sample/sample'
import { openStore } from '../storage/store'
import { allDividends, dividendId, saveRecord } from './dividends/holdingDividends'

test('after a failed write, all figures are those of a fresh start, although most stay cached', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-book-'))
  const file = join(folder, 'app.db')
  const store = openStore(file)
  onTestFinished(() => {
    store.close()
    rmSync(folder, { recursive: true })
  })
  const account = openTestAccount('2026-03-02', store)
  fillSampleHousehold(account)
  const figures = (one: Account) => ({
    dividends: allDividends(one).map(({ id, due, record }) => ({ id, due, record })),
    holdings: one.book.holdings().map((holding) => [holding, one.book.valuation(holding).value]),
    entries: one.book.holdings().map(({ id }) => one.book.entries(id)),
  })
  figures(account)
  const { book } = account
  const [first, second] = book.holdings().filter(({ system_asset_id }) => system_asset_id)
  function failAfter(write: () => void) {
    const failing = () =>
      account.transaction(() => {
        write()
        figures(account)
        throw new Error('refused')
      })
    const version = account.ledgerVersion()
    expect(failing).toThrow('refused')
    expect(account.ledgerVersion()).toBe(version)
    const reopened = openStore(file)
    expect(figures(account)).toEqual(figures(openAccounts(reopened, account.clock)(account.id)))
    reopened.close()
  }
  failAfter(() => book.saveEntry({ ...book.entries(first!.id)[0]!, quantity: 1 }))
  const kept = book.valuation(second!)
  const asset_id = first!.id
  const id = dividendId(asset_id, '2025-06-02')
  const figure = { cash_div_tax: 1, currency: 'CNY', quantity: 5, note: '' }
  const record = { id, asset_id, ex_date: '2025-06-02', ...figure }
  failAfter(() => saveRecord(account, book.holding(asset_id)!, record))
  expect(book.valuation(second!)).toBe(kept)
  failAfter(() => book.removeHolding(asset_id))
})
