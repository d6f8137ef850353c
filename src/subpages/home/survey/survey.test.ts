import { afterEach, beforeEach, expect, test } from 'vitest'
import { getActiveSurvey } from '@/api/home'
import { prefetchQuery } from '@/composables/useQuery'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../../tests/signedInApp'
import SurveyPage from './survey.vue'

beforeEach(() => openApp('2026-12-23'))
afterEach(closeApp)

// The service may omit empty lists, such as `questions`.
const survey = { id: 'a', title: '使用体验' }

test.each([
  { before: null, now: survey, text: '使用体验' },
  { before: survey, now: null, text: '暂无待填写问卷' },
])('shows the current survey, not the one that home has loaded: $text', async ({ before, now, text }) => {
  let active = before
  setTransport(() => new Response(JSON.stringify({ survey: active })))
  await prefetchQuery(getActiveSurvey, {})
  active = now
  const app = await openPage('subpages/home/survey/survey?id=a', SurveyPage)
  await settle()
  expect(app.text()).toContain(text)
  await settle(2000)
  expect(app.text().includes(text)).toBe(now !== null)
})
