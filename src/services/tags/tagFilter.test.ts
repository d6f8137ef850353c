import { expect, it } from 'vitest'
import type { TagFilterItem } from '@/api/tags'
import { expectConsole } from '../../../tests/expectConsole'
import { filterParams, foundLine, readConditions, toggleCondition } from './tagFilter'

const offered = [{ id: 'risk', name: '风险', tags: [{ id: '1', name: '50%+' }] }]
const condition = { tag_type_id: 'risk', tag_value_id: '1', tag_name: '50%+' }

it('reads conditions from a URL by id or name, and omits deleted tags', () => {
  expectConsole('解析标签参数失败')
  const read = (asked: object[]) => readConditions(JSON.stringify(asked), offered)
  expect(read([condition])).toEqual([condition])
  expect(read([{ tag_type_id: 'risk', tag_name: '50%+' }])).toEqual([condition])
  expect(read([{ tag_type_id: 'risk', tag_name: '高' }, { tag_type_id: 'gone' }])).toEqual([])
  expect(read([{ tag_type_id: 'risk', tag_name: '未分类' }])).toMatchObject([{ tag_value_id: '' }])
  expect([readConditions(undefined, offered), readConditions('%5B', offered)]).toEqual([[], []])
  expect(toggleCondition([condition], { ...condition })).toEqual([])
})

it('searches by text or by tags, never by both', () => {
  expect(filterParams('', [], 'or')).toBeUndefined()
  expect(filterParams('债', [condition], 'or')).toMatchObject({ keyword: '债', tags: [], relation: 'and' })
  const tags = [{ tag_type_id: 'risk', tag_value_id: '1' }]
  expect(filterParams('', [condition], 'or')).toMatchObject({ keyword: '', tags, relation: 'or' })
})

it.each([
  ['USD', 100, '$100'],
  ['USD', null, '¥712'],
  ['CNY', 100, '¥712'],
])('shows an amount in %s, converted to %s, as %s', (currency, converted, figure) => {
  const item = {
    asset_id: 'a',
    asset_name: '基金',
    asset_code: '980101',
    portfolio_name: '养老',
    market_value: 712.4,
    display_amount: converted,
    account_ratio: 12.34,
  } as TagFilterItem
  const same = (text: string) => text
  const masks = { maskName: same, maskCode: same, maskFormatted: same }
  expect(foundLine(item, currency, masks)).toMatchObject({ figure, rate: '12.3%', notes: ['980101 · 养老'] })
})
