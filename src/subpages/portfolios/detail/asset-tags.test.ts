import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, useTemplateRef } from 'vue'
import { createAsset, getAssetTags, type Asset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createTagType, getTagTypes, saveTagValues } from '@/api/tags'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import AssetTags from './asset-tags.vue'

let backend: LocalBackend
let page: VueWrapper
let open: (asset: Asset) => void
let deposit: Asset
let car: Asset

const host = defineComponent({
  setup() {
    const tags = useTemplateRef<InstanceType<typeof AssetTags>>('tags')
    open = (asset) => tags.value?.open(asset)
    return () => h(AssetTags, { ref: 'tags', portfolioId: deposit.portfolio_id })
  },
})
const settle = async () => {
  for (let round = 0; round < 20; round++) await flushPromises()
}
const chosen = () =>
  [...document.querySelectorAll('[aria-pressed="true"]')].map((value) => value.textContent?.trim())
const storedValues = async (asset: Asset) => {
  const values = (await call(getTagTypes)).flatMap((type) => type.values)
  const ids = await call(getAssetTags, { id: asset.id })
  return ids.map((id) => values.find((value) => value.id === id)?.value)
}

beforeEach(async () => {
  setActivePinia(createPinia())
  backend = startLocalBackend()
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { id } = await call(createPortfolio, { body: { name: '家底' } })
  const add = (name: string) =>
    call(createAsset, { body: { name, portfolio_id: id, is_custom: true, original_amount: 5, amount: 5 } })
  deposit = await add('三年存款')
  car = await add('旧车')
  const type = await call(createTagType, { body: { name: '周期' } })
  await call(saveTagValues, { id: type.id, body: { values: [{ value: '长期' }, { value: '短期' }] } })
  page = await openPage('subpages/portfolio/detail/detail?id=p', host)
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  backend.end()
})

test('neither shows nor saves the tags of one holding for another', async () => {
  open(deposit)
  await settle()
  await press('长期')
  open(car)
  await settle()
  expect(chosen()).toEqual([])
  await press('短期')
  await press('确定')
  await settle()
  expect([await storedValues(deposit), await storedValues(car)]).toEqual([[], ['短期']])

  open(car)
  await settle()
  expect(chosen()).toEqual(['短期'])
  await press('短期')
  await press('确定')
  await settle()
  expect(await storedValues(car)).toEqual([])
})
