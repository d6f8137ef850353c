import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { browserHost } from '@/platform/browserHost'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import About from './about.vue'

afterEach(() => {
  setTransport()
  installPhoneHost(browserHost)
})

test('links the article about the version that it names', async () => {
  setActivePinia(createPinia())
  const systemInfo = () => ({ ...browserHost.systemInfo(), platform: 'android' as const, appBuild: 10 })
  installPhoneHost({ ...browserHost, systemInfo })
  const installed = { version_name: '1.0', build: 10, changelog: '旧', detail_url: 'https://a.example' }
  const update = { version_name: '2.0', build: 20, changelog: '新', detail_url: '' }
  let offer: object = { has_update: true, version_info: update }
  setTransport(() => Response.json({ ...offer, current_version_info: installed }))
  const page = await openPage('subpages/my/about/about', About)
  await flushPromises()
  expect(page.text()).toContain('发现新版本 v2.0')
  expect(page.text()).not.toContain('更新详解')

  // The service may leave out what is false.
  offer = {}
  await press('检查更新')
  await press('v1.0 更新详解')
  expect(currentLocation().query).toMatchObject({ title: 'v1.0 更新详解' })
  page.unmount()
})
