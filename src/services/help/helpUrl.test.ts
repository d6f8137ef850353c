// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { useThemeStore } from '@/stores/theme'
import { buildHelpUrl, helpArticlePath } from './helpUrl'

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

it.each([
  ['https://help.example.com//', 'docs/', 'https://help.example.com/docs/?theme=light'],
  ['https://help.example.com', '/docs/a?lang=zh', 'https://help.example.com/docs/a?lang=zh&theme=light'],
  ['https://help.example.com/v/2', '', 'https://help.example.com/v/2?theme=light'],
])('%s and "%s" give %s', (base, path, address) => expect(buildHelpUrl(base, path)).toBe(address))

it('passes the dark theme to the help site, and recognises its articles', () => {
  useThemeStore().setPreference('dark')
  expect(buildHelpUrl('https://help.example.com', '/docs/')).toMatch(/\?theme=dark$/)
  expect(['PROFIT_SPLIT', '', 'constructor'].map(helpArticlePath)).toEqual([
    '/docs/guide/profit/profit-split',
    '/docs/',
    '/docs/',
  ])
})
