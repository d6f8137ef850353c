import { expect, test } from 'vitest'
import { hearLedgerState, onFirmGround } from './ground'

test.each([
  ['in their order', ['before', 'after']],
  ['one overtaking the other', ['after', 'before']],
])('what is read while others write is read again, with the answers %s', async (_, answers) => {
  const looks = [answers, ['after']]
  const written = await onFirmGround(
    async () => {
      const heard = looks.shift()!
      heard.forEach((state) => hearLedgerState(state))
      return heard
    },
    async (heard, { state }) => {
      if (state !== 'after') throw { statusCode: 412 }
      return heard
    },
  )
  expect(written).toEqual(['after'])
})
