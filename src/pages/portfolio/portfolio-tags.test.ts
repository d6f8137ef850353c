import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { createPortfolio, getPortfolio, setPortfolioTags } from '@/api/portfolios'
import { createTagType, getTagTypes, saveTagValues } from '@/api/tags'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../tests/signedInApp'
import PortfolioTags from './portfolio-tags.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

test('after a conflict, a reopened sheet keeps the tags of portfolios apart', async () => {
  const { id: type } = await call(createTagType, {
    body: { name: '用途', scope: ['portfolio'], color: '#0052D9' },
  })
  const values = ['养老', '教育'].map((value, order) => ({ id: null, value, color: null, order }))
  await call(saveTagValues, { id: type, body: { values } })
  const [, education] = (await call(getTagTypes)).find(({ id }) => id === type)!.values
  const [first, second] = await Promise.all(
    ['甲', '乙'].map(async (name) => (await call(createPortfolio, { body: { name } })).id),
  )
  const tagData = [{ tagTypeId: type, tagValueId: education!.id }]
  await call(setPortfolioTags, { id: second!, body: { tagData } })

  const sheet = ref<InstanceType<typeof PortfolioTags>>()
  const host = defineComponent(() => () => h(PortfolioTags, { ref: sheet }))
  const page = await openPage('pages/portfolio/portfolio', host)
  const open = async (id: string) => {
    sheet.value!.open(await call(getPortfolio, { id }))
    await settle(1000)
  }
  await open(first!)
  await press('养老')
  let isReopened = false
  setTransport(async (request) => {
    if (request.method === 'GET' || isReopened) return respond(request)
    isReopened = true
    // Another device writes, and the user opens the sheet for another portfolio.
    await call(createPortfolio, { body: { name: '丙' } })
    await open(second!)
    return respond(request)
  })
  await press('确定')
  await settle(3000)
  const tagsOf = async (id: string) =>
    (await call(getPortfolio, { id })).tags_detail?.map(({ value }) => value)
  expect([await tagsOf(first!), await tagsOf(second!)]).toEqual([['养老'], ['教育']])
  page.unmount()
})
