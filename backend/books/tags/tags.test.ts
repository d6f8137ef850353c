import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import { chosenTags, tagDetails } from './tags'

test("shows a holding's tags in the user's order of tag types", () => {
  const account = openTestAccount()
  for (const [id, order] of [
    ['用途', 1],
    ['期限', 0],
  ] as const) {
    const values = [{ id: `${id}.a`, value: id, order: 0 }]
    account.put('tag_types', id, { id, name: id, order, values })
  }
  const choices = ['用途', '期限'].map((id) => ({ tagTypeId: id, tagValueId: `${id}.a` }))
  expect(chosenTags(tagDetails(account), choices).map(({ value }) => value)).toEqual(['期限', '用途'])
})
