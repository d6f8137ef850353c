import { expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { createPortfolio, getPortfolio, updatePortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { breakConnectionAfterSave, closeApp, openApp, settle } from '../../../../tests/signedInApp'
import GoalSheet from './goal-sheet.vue'

test('saves the goal that is shown after it was removed without a response', async () => {
  await openApp('2026-03-04')
  const { id } = await call(createPortfolio, { body: { name: '家' } })
  await call(updatePortfolio, { id, body: { goal_amount: 1000, goal_currency: 'CNY' } })
  const portfolio = await call(getPortfolio, { id })
  const goal = async () => Number((await call(getPortfolio, { id })).goal_amount ?? 0)
  const sheet = ref<InstanceType<typeof GoalSheet>>()
  const host = defineComponent(() => () => h(GoalSheet, { ref: sheet, portfolio }))
  const page = await openPage(`subpages/portfolio/detail/detail?id=${id}`, host)
  sheet.value!.open()
  await settle()
  await press('清除')
  await breakConnectionAfterSave(() => openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' }))
  expect(await goal()).toBe(0)
  expect(document.querySelector<HTMLInputElement>('[role=dialog] input')!.value).toBe('1,000.00')
  await press('保存')
  await settle(2000)
  expect(await goal()).toBe(1000)
  page.unmount()
  closeApp()
})
