import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { closeApp, openApp, settle } from '../../../tests/signedInApp'
import { useBackfillRows } from './useBackfillRows'
import { useBackfillSaving } from './useBackfillSaving'

test('suggests the next trading day if a generated row is moved to a weekend', async () => {
  await openApp('2026-03-11')
  const scope = effectScope()
  const backfill = scope.run(() => useBackfillRows('fund'))!
  const { chooseDate } = scope.run(() => useBackfillSaving('fund', () => ({}), backfill))!
  const row = { ...backfill.rows.value[0]!, batchId: 'generated' }
  backfill.change(row)
  chooseDate(row, '2026-03-07')
  await settle()
  openLayers.dialogs.at(-1)?.close({ confirm: true, content: '' })
  await settle()
  expect(backfill.rows.value[0]!.date).toBe('2026-03-09')
  scope.stop()
  closeApp()
})
