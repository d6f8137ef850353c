import { expect, test } from 'vitest'
import type { DividendEvent } from '@/api/dividends'
import { dividendEntry } from './dividendEvents'

test.each([{ ex_date: '2026-05-06' }, { date: '2026-05-06' }, { ex_date: '20260506' }])(
  'shows the ex-dividend date that the service sends as %o',
  (dated) => {
    const event = { amount: 10, sub_holdings: [], ...dated } as unknown as DividendEvent
    expect(dividendEntry(event, 'CNY').ex_date).toBe('2026-05-06')
  },
)
