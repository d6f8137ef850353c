import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { closeApp, openApp, respond, settle } from '../../../tests/signedInApp'
import { useBackfillRows } from './useBackfillRows'
import { useBackfillSaving } from './useBackfillSaving'

test.each([
  ['suggests the next trading day', '2026-03-09', '2026-03-09'],
  ["keeps the date if the service doesn't name the next trading day", undefined, '2026-03-07'],
])('if a generated row is moved to a weekend, %s', async (_, next_trading_day, date) => {
  await openApp('2026-03-11')
  setTransport((request) =>
    request.url.includes('trading-day-check')
      ? Response.json({ is_trading_day: false, next_trading_day })
      : respond(request),
  )
  const scope = effectScope()
  const backfill = scope.run(() => useBackfillRows('fund'))!
  const { chooseDate } = scope.run(() => useBackfillSaving('fund', () => ({}), backfill))!
  const row = { ...backfill.rows.value[0]!, batchId: 'generated' }
  backfill.change(row)
  chooseDate(row, '2026-03-07')
  await settle()
  const question = openLayers.dialogs.at(-1)!
  expect(question.content).toContain(`未来最近交易日为 ${next_trading_day ?? '下一交易日'}。`)
  question.close({ confirm: true, content: '' })
  await settle()
  expect(backfill.rows.value[0]!.date).toBe(date)
  scope.stop()
  closeApp()
})
