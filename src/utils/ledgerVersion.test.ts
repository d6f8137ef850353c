import { expect, test } from 'vitest'
import { retryOnConflict, trackLedgerVersion } from './ledgerVersion'

test.each([
  ['in their order', ['before', 'after']],
  ['one overtaking the other', ['after', 'before']],
])('reads again if another device writes meanwhile, with the responses %s', async (_, responses) => {
  const looks = [responses, ['after']]
  const written = await retryOnConflict(
    async () => {
      const events = looks.shift()!
      events.forEach((state) => trackLedgerVersion(state))
      return events
    },
    async (heard, { version }) => {
      if (version !== 'after') throw { statusCode: 412 }
      return heard
    },
  )
  expect(written).toEqual(['after'])
})
