import { toDay } from '../../src/api/days'
import type { MarketCode, MarketStatus } from '../../src/api/market'
import { isTradingDay } from './calendar'
import type { Clock } from './clock'

const minute = (text: string) => Number(text.slice(0, 2)) * 60 + Number(text.slice(3))

/** Trading hours in local time. */
const hours: Record<MarketCode, { city: string; open: string; close: string; lunch?: [string, string] }> = {
  a: { city: 'Asia/Shanghai', open: '09:30', close: '15:00', lunch: ['11:30', '13:00'] },
  hk: { city: 'Asia/Hong_Kong', open: '09:30', close: '16:00', lunch: ['12:00', '13:00'] },
  us: { city: 'America/New_York', open: '09:30', close: '16:00' },
}

function cityTime(city: string, moment: Date): { day: number; time: string } {
  const [date = '', time = ''] = moment.toLocaleString('sv-SE', { timeZone: city }).split(' ')
  return { day: toDay(date), time: time.slice(0, 5) }
}

/**
 * The phase of a market's trading day, and the time of its latest quotes: during trading, the current minute. For New
 * York, the time is empty, as the quotes are always those of the last close.
 */
export function sessionOf(market: MarketCode, clock: Clock): { status: MarketStatus; time: string } {
  const { city, open, close, lunch } = hours[market]
  const localTime = cityTime(city, clock.now())
  const chinaTime = cityTime(hours.a.city, clock.now())
  // During the Chinese morning, it is still the previous day in New York.
  const day = toDay(clock.today()) + localTime.day - chinaTime.day
  const at = (status: MarketStatus, time: string) => ({ status, time: market === 'us' ? '' : time })
  if (!isTradingDay(market, day)) return at('closed', '')
  const now = minute(localTime.time)
  if (now < minute(open)) return at('post_market', '')
  if (now >= minute(close)) return at('post_market', close)
  if (lunch && now >= minute(lunch[0]) && now < minute(lunch[1])) return at('lunch_break', lunch[0])
  return at('intraday', localTime.time)
}
