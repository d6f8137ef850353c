import { afterEach, beforeEach, expect, test } from 'vitest'
import type { RecurringPlan } from '@/api/plans'
import { openLayers } from '@/platform/dialogs'
import { onPage } from '../../../../tests/onPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../../tests/signedInApp'
import { usePlanChanges } from './usePlanChanges'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

test.each([
  ['stays', 1],
  ['opens another page', 0],
  ['closes the sheet', 0],
] as const)('asks whether to resume a plan if the user %s: %i', async (reaction, questions) => {
  network.fault = () => 'held'
  const { result, hide, leave } = onPage(usePlanChanges)
  void result.change('resume', { id: 'p' } as RecurringPlan)
  await settle()
  if (reaction === 'opens another page') hide()
  if (reaction === 'closes the sheet') leave()
  await deliverResponses()
  expect(openLayers.dialogs).toHaveLength(questions)
  leave()
})
