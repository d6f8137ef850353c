import { expect, it } from 'vitest'
import type { TagType } from '@/api/tags'
import { chosenTags, offeredTagTypes, selectionOfValues, toggleTag, toTagData } from './tags'

const type = (id: string, fields: Partial<TagType> = {}): TagType => ({
  id,
  name: id,
  values: [
    { id: `${id}1`, value: '一' },
    { id: `${id}2`, value: '二' },
  ],
  ...fields,
})

it('offers the matching tag types, in whatever format their scope is stored', () => {
  const types = [
    type('list', { scope: ['portfolio', 'asset'] }),
    type('text', { scope: '["portfolio"]' }),
    type('word', { scope: 'asset' }),
    type('everywhere'),
    type('empty', { scope: [] }),
    type('off', { is_enabled: false }),
    type('system', { is_system: true }),
  ]
  const offered = (scope: 'portfolio' | 'asset') => offeredTagTypes(types, scope).map(({ id }) => id)
  expect(offered('portfolio')).toEqual(['list', 'text', 'everywhere', 'empty'])
  expect(offered('asset')).toEqual(['list', 'word', 'everywhere', 'empty'])
})

it("sends back tags that the sheet doesn't show, except system tags, which the backend keeps", () => {
  const types = [type('risk'), type('kind', { is_system: true })]
  const carried = [{ id: 'old1', tag_id: 'old', value: '旧' }]
  const selection = selectionOfValues(['risk1', 'risk1', 'kind2', 'old1'], types, carried)
  expect(toTagData(selection)).toEqual([
    { tagTypeId: 'risk', tagValueId: 'risk1' },
    { tagTypeId: 'old', tagValueId: 'old1' },
  ])
  expect(chosenTags(selection, offeredTagTypes(types, 'asset')).map(({ text }) => text)).toEqual(['一'])

  const moved = toggleTag(selection, 'risk', 'risk2')
  expect(moved.get('risk')).toBe('risk2')
  expect(toTagData(toggleTag(moved, 'risk', 'risk2'))).toEqual([{ tagTypeId: 'old', tagValueId: 'old1' }])
})
