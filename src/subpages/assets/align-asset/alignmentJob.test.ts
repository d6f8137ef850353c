import { afterEach, beforeEach, expect, test } from 'vitest'
import { useWrite } from '@/composables/useWrite'
import { createAsset, getAsset } from '@/records/assets'
import { createPortfolio } from '@/records/portfolios'
import { getTransactions } from '@/records/trades'
import { call } from '@/utils/call'
import { onPage } from '../../../../tests/onPage'
import { closeApp, loseAnswer, openApp, replaceLost } from '../../../../tests/signedInApp'
import { alignmentJob } from './alignmentJob'

beforeEach(() => openApp('2026-12-23'))
afterEach(closeApp)

test('a correction whose answer was lost gives way to the one that is saved instead', async () => {
  const portfolio = await call(createPortfolio, { body: { name: '家' } })
  const fund = { system_asset_id: 'a-980101-otc', name: '', type: 'fund', code: '', quantity: 100 }
  const { id } = await call(createAsset, {
    body: { ...fund, portfolio_id: portfolio.id, is_custom: false as const },
  })
  const asset = await call(getAsset, { id })
  const { result: form, leave } = onPage(() => useWrite({ single: true }))
  const align = (quantity: number) => form.write(alignmentJob(asset, { body: { quantity } })!)

  await loseAnswer('/align', () => align(1200))
  const corrected = align(120)
  await replaceLost()
  await corrected
  const entries = await call(getTransactions, { asset_id: id })
  expect(entries.map(({ quantity }) => quantity)).toEqual([120, 100])
  leave()
})
