import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useQuickRecordVisibility } from '@/components/home/useQuickRecordVisibility'
import { setTransport } from '@/platform/http'
import type { SimpleAsset } from '@/records/catalogue'
import { groupByPortfolio, isCodeHit, searchGroups } from '@/services/trades/quickRecord'

beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  setTransport()
  vi.restoreAllMocks()
})

const asset = (name: string, code: string, portfolio = '') =>
  ({ id: name, name, code, portfolio_id: portfolio, portfolio_name: portfolio, alias: '养老' }) as SimpleAsset

const groups = groupByPortfolio([
  asset('Fernvale Fund', 'fvhd', '股票'),
  asset('零钱罐', '980501'),
  asset('潮声互联', '09801', '股票'),
])
const namesIn = (keyword: string) =>
  searchGroups(groups, keyword).map(({ name, assets }) => [name, ...assets.map((found) => found.name)])

test.each([
  [
    'no search',
    '  ',
    [
      ['股票', 'Fernvale Fund', '潮声互联'],
      ['未分组', '零钱罐'],
    ],
  ],
  ['a name, in capitals', 'FERN', [['股票', 'Fernvale Fund']]],
  ['a code, in capitals', ' FVHD ', [['股票', 'Fernvale Fund']]],
  [
    'part of codes in two portfolios',
    '980',
    [
      ['股票', '潮声互联'],
      ['未分组', '零钱罐'],
    ],
  ],
  ["the user's own name", '养老', []],
])('the search for a holding: %s', (_, keyword, found) => expect(namesIn(keyword)).toEqual(found))

test('only a whole code is a hit', () => {
  const fund = asset('Fernvale Fund', 'fvhd')
  expect(['FVHD ', 'FVH', ' '].map((keyword) => isCodeHit(fund, keyword))).toEqual([true, false, false])
})

test.each([
  [false, false],
  ['false', false],
  [0, true],
  ['', true],
  [null, 'fallback'],
  [undefined, 'fallback'],
  ['refused', 'fallback'],
])('the button with the setting %j', async (value, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setTransport(() => new Response(JSON.stringify({ value }), { status: value === 'refused' ? 500 : 200 }))
  for (const fallback of [true, false]) {
    const { visible, load } = useQuickRecordVisibility('quick_record_home', fallback)
    expect(visible.value).toBe(fallback)
    await load()
    expect(visible.value).toBe(expected === 'fallback' ? fallback : expected)
  }
})
