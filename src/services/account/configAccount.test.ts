import { expect, test } from 'vitest'
import { readConfigAccount } from './configAccount'

test.each([
  [
    { id: 'a', name: '小美' },
    { id: 'a', name: '小美' },
  ],
  ['{"id": "a"}', { id: 'a', name: '客服' }],
  [{ name: '小美' }, undefined],
  ['小美', undefined],
  ['null', undefined],
  ['', undefined],
  [undefined, undefined],
])('reads %j as the account %j', (value, account) =>
  expect(readConfigAccount(value, '客服')).toEqual(account),
)
