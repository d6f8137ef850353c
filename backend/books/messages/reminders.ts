import { oldestFirst, shiftDays, shiftMonths } from '../../../src/api/days'
import { currencySymbols, type Currency } from '../../../src/api/market'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { priceOn, publishedOn } from '../../market/prices'
import { premiumsDue } from '../insurance/dueDays'
import { listDebts } from '../liabilities/liabilities'
import { reachedOn } from '../market/anchors'
import { numberMessages, sendNotification, type NotificationDraft } from './messages'

/** There is at most one reminder per subject and day. */
type Reminder = NotificationDraft & { about: string }

/** Returns the reminders of a period, including its first and last day. */
type Source = (account: Account, from: string, to: string) => Reminder[]

/** Skips all reminders up to and including this day. */
export const remindAfter = (account: Account, day: string): void =>
  account.put('reminded', 'until', { until: shiftDays(day, 1), told: [] })

/** Creates the reminders up to and including this day, each once. */
export function remindUntil(account: Account, day: string): void {
  const stored = account.get('reminded', 'until')
  const { until, told } = stored ?? { until: account.today, told: [] }
  if (day < until) return
  account.transaction(() => {
    if (!stored) numberMessages(account)
    const done = new Set(told.map((about) => `${until} ${about}`))
    const due = sources
      .flatMap((source) => source(account, until, day))
      .sort(oldestFirst(({ date }) => date))
      .filter(({ date, about }) => !done.has(`${date} ${about}`) && done.add(`${date} ${about}`))
    for (const reminder of due) sendNotification(account, { type: 'important', ...reminder })
    const sentToday = due.filter(({ date }) => date === day).map(({ about }) => about)
    if (stored && day === until && !sentToday.length) return
    const before = day === until ? told : []
    account.put('reminded', 'until', { until: day, told: [...before, ...sentToday] })
  })
}

/** Reminders of deposits and other custom assets, a week before they mature and on the day. */
const dueEndings: Source = ({ book }, from, to) =>
  book.holdings().flatMap((holding) => {
    const end = holding.custom_maturity_date
    if (holding.system_asset_id || !end || end < from || shiftDays(end, -7) > to) return []
    if (book.valuation(holding).value.own <= 0) return []
    const name = book.nameOf(holding)
    const about = {
      about: `ending ${holding.id}`,
      page: '/subpages/portfolio/detail/detail',
      params: { id: holding.portfolio_id, assetId: holding.id, action: 'showAsset' },
    }
    return [
      {
        ...about,
        date: shiftDays(end, -7),
        title: '还有 7 天到期',
        content: `「${name}」将在 ${end} 到期，可以提前安排资金或续存。`,
      },
      {
        ...about,
        date: end,
        title: '到期提醒',
        content: `「${name}」在 ${end} 到期。如果续存，记得更新到期日期。`,
      },
    ].filter(({ date }) => date >= from && date <= to)
  })

/** Reminders that a target price was reached, on the day on which the market price is published. */
const reachedAnchors: Source = (account, from, to) =>
  account.list('price_anchors').flatMap((anchor) => {
    const holding = anchor.notify_enabled && account.book.holding(anchor.asset_id)
    const instrument = holding && findInstrument(holding.system_asset_id)
    const day = instrument && reachedOn(anchor, instrument, to)
    const date = day && publishedOn(instrument, day)
    if (!date || date < from) return []
    const name = account.book.nameOf(holding)
    const symbol = currencySymbols[instrument.currency as Currency]
    const [move, kind] = anchor.direction === 'buy' ? ['跌到', '买入锚点'] : ['涨到', '卖出锚点']
    const price = `${symbol}${priceOn(instrument, day)}`
    return {
      about: `anchor ${anchor.id}`,
      date,
      title: `价格${move}${kind}`,
      content:
        `「${name}」${day} 的价格为 ${price}，已${move}你设的${kind} ${symbol}${anchor.anchor_price}。` +
        (anchor.remark && `\n备注：${anchor.remark}`),
      page: '/subpages/monitor/price-anchor/index',
    }
  })

/** The dates of a monthly event in a period. If a month is too short, its last day is used. */
function monthly(day: number, from: string, to: string): string[] {
  const dates: string[] = []
  for (let months = 0; ; months++) {
    const date = shiftMonths(from, months, day)
    if (date > to) return dates
    if (date >= from) dates.push(date)
  }
}

/**
 * Reminders of repayments. A repayment plan with manual confirmation has its own reminder, which replaces the debt's
 * on the same day.
 */
const repayments: Source = (account, from, to) => {
  const plans = account.list('repayment_plans').filter(({ status }) => status === 'active')
  return listDebts(account).flatMap(({ liability, debt }) => {
    if (debt.owed <= 0) return []
    const { id, name, repayment_day, advance_days: ahead, start_date } = liability
    const about = {
      about: `debt ${id}`,
      page: '/subpages/liability/detail/detail',
      params: { id },
    }
    const ofDebt = plans.filter(({ liability_id }) => liability_id === id)
    const confirmations = ofDebt
      .filter(({ plan_mode }) => plan_mode === 'manual')
      .flatMap(({ day_of_month, next_date }) =>
        monthly(day_of_month, from, to).filter((date) => date >= next_date),
      )
      .map((date) => ({
        ...about,
        date,
        title: '请确认本月还款',
        content: `「${name}」${date} 该还款了，还款后请记下实际还款金额。`,
      }))
    // Plans run on the 28th at the latest, also if the bank's day is later.
    const isBooked = ofDebt.some(
      ({ plan_mode, day_of_month }) =>
        plan_mode !== 'manual' && day_of_month === Math.min(repayment_day ?? 0, 28),
    )
    const days =
      repayment_day && ahead >= 0 ? monthly(repayment_day, shiftDays(from, ahead), shiftDays(to, ahead)) : []
    const notices = days
      .filter((day) => day > start_date)
      .map((day) => ({
        ...about,
        date: shiftDays(day, -ahead),
        title: '还款提醒',
        content:
          `「${name}」的还款日是 ${day}，记得按时还款。` +
          (isBooked ? '这笔按还款计划自动记入，不用再记。' : ''),
      }))
    return [...confirmations, ...notices]
  })
}

const premiums: Source = (account, from, to) =>
  premiumsDue(account, from, to).map(({ policy: { id, name }, date }) => ({
    about: `premium ${id}`,
    date,
    title: '保费到期',
    content: `「${name}」有一期保费在 ${date} 到期，缴费后请记一笔。`,
    page: '/subpages/insurance/detail',
    params: { id },
  }))

const sources = [dueEndings, reachedAnchors, repayments, premiums]
