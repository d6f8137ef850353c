import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset, getAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { getTransactions } from '@/api/trades'
import { useMutation } from '@/composables/useMutation'
import { call } from '@/utils/call'
import { onPage } from '../../../../tests/onPage'
import { closeApp, loseResponse, openApp, replaceLostEntry } from '../../../../tests/signedInApp'
import { alignmentMutation } from './alignmentMutation'

beforeEach(() => openApp('2026-12-23'))
afterEach(closeApp)

test('replaces a calibration whose response was lost with the one that is then saved', async () => {
  const portfolio = await call(createPortfolio, { body: { name: '家' } })
  const fund = { system_asset_id: 'a-980101-otc', name: '', type: 'fund', code: '', quantity: 100 }
  const { id } = await call(createAsset, {
    body: { ...fund, portfolio_id: portfolio.id, is_custom: false as const },
  })
  const asset = await call(getAsset, { id })
  const { result: form, leave } = onPage(() => useMutation({ single: true }))
  const align = (quantity: number) => form.mutate(alignmentMutation(asset, { body: { quantity } })!)

  await loseResponse('/align', () => align(1200))
  const corrected = align(120)
  await replaceLostEntry()
  await corrected
  const entries = await call(getTransactions, { asset_id: id })
  expect(entries.map(({ quantity }) => quantity)).toEqual([120, 100])
  leave()
})
