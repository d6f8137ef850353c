import { expect, test } from 'vitest'
import { isBrowserAddress, isStoreAddress } from './webAddress'

test.each([
  ['https://velmora.example/a', true, true],
  ['http://velmora.example', true, true],
  ['itms-apps://apps.example/1', false, true],
  ['javascript:alert(1)', false, false],
  ['file:///etc/hosts', false, false],
  ['intent://scan#Intent;end', false, false],
  ['/pages/home/home', false, false],
  [undefined, false, false],
])('whether a message may open %s: %s, and a store button: %s', (address, byMessage, byStore) => {
  expect([isBrowserAddress(address), isStoreAddress(address)]).toEqual([byMessage, byStore])
})
