import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '../../../src/api/assets'
import { shiftDays } from '../../../src/api/days'
import type { FeedbackListItem } from '../../../src/api/feedback'
import type { ImportantUnread, Notification } from '../../../src/api/messages'
import type { Portfolio } from '../../../src/api/portfolios'
import { operatorPhone } from '../../accounts/users'
import { ask, closeBackend, openBackend, setDay, signIn } from '../../testBackend'

beforeEach(async () => {
  setDay('2025-01-02')
  openBackend()
  await signIn()
})
afterEach(closeBackend)

const messages = async () => {
  const { data } = await ask<{ data: { list: Notification[] } }>('GET', '/notifications/?page_size=100')
  return data.list.toReversed()
}

test.each([1, 30])(
  'two years without a recorded payment cause every announced message, if the app is opened every %i days',
  async (every) => {
    const { id: portfolio_id } = await ask<Portfolio>('POST', '/portfolios/', { name: '家' })
    const hold = (holding: object) => ask<Asset>('POST', '/assets/', { portfolio_id, ...holding })
    const policy = { name: '重疾险', premium_amount: 800, payment_years: 20 }
    const monthly = { premium_frequency: 'monthly', next_payment_date: '2025-01-31' }
    await ask('POST', '/insurance/policies', { ...policy, ...monthly })
    await ask('POST', '/insurance/policies', { ...policy, name: '年金险', next_payment_date: '2025-03-08' })

    // The payment account covers three months, and notifications about executions are switched off.
    await ask('POST', '/settings/', { key: 'notify_recurring_plan', value: false })
    const payer = await hold({ is_custom: true, name: '活期', original_amount: 3500 })
    const fund = await hold({ system_asset_id: 'a-980101-otc', quantity: 100 })
    await ask('POST', `/recurring-plans/?asset_id=${fund.id}`, {
      asset_id: fund.id,
      type: 'buy',
      amount: 1000,
      frequency: 'monthly',
      day_of_month: 10,
      start_date: '2025-01-02',
      linked_asset_id: payer.id,
    })
    const share = await hold({ system_asset_id: 'us-lksp', quantity: 10 })
    await ask('POST', `/assets/${share.id}/price-anchors`, { direction: 'sell', anchor_price: 300 })

    for (let day = '2025-01-02'; day < '2027-01-02'; day = shiftDays(day, every)) {
      setDay(day)
      await ask('GET', '/notifications/unread-count')
    }
    setDay('2027-01-02')
    const told = await messages()
    const daysOf = (expected: string) =>
      told.filter(({ title }) => title === expected).map(({ create_time }) => create_time!.slice(0, 10))
    const months = Array.from({ length: 24 }, (_, month) => new Date(Date.UTC(2025, month + 1, 0)))
    const lastDays = months.map((month) => month.toISOString().slice(0, 10))
    expect(daysOf('保费到期')).toEqual([...lastDays, '2025-03-08', '2026-03-08'].sort())
    expect(daysOf('定投未能执行').map((day) => day.slice(0, 7))).toEqual(
      lastDays.slice(3).map((day) => day.slice(0, 7)),
    )
    expect(daysOf('定投已执行')).toEqual([])

    // Reminders of earlier days no longer pop up, even if nobody has read them.
    const { data } = await ask<{ data: ImportantUnread }>('GET', '/notifications/important-unread')
    expect(data.messages?.map(({ title }) => title)).toEqual(['欢迎使用 Velmora', '保费到期'])

    // The message is sent on the morning after the price has reached the target.
    expect(daysOf('价格涨到卖出锚点')).toEqual(['2025-08-15'])
    const price = async (day: string) =>
      (await ask<{ original_price: number }>('GET', `/assets/${share.id}/snapshot-price?date=${day}`))
        .original_price
    expect([await price('2025-08-13'), await price('2025-08-14')].map((each) => each >= 300)).toEqual([
      false,
      true,
    ])
  },
)

test('reading a reply in its feedback also marks its message as read', async () => {
  closeBackend()
  openBackend({ sampleAccount: true })
  await signIn()
  await ask('POST', '/feedback/', { type: 'bug', content: '首页打不开' })
  const [{ id } = { id: '' }] = await ask<FeedbackListItem[]>('GET', '/feedback/')
  const unread = async () => (await messages()).filter(({ is_read }) => !is_read).map(({ title }) => title)
  await signIn(operatorPhone)
  await ask('POST', `/feedback/admin/${id}/reply?reply=${encodeURIComponent('已修复')}`)
  await signIn()
  expect(await unread()).toEqual(['欢迎使用 Velmora', '你的反馈有新回复'])
  await ask('GET', `/feedback/${id}`)
  expect(await unread()).toEqual(['欢迎使用 Velmora'])
})

test('a reminder still leads to its asset after that was moved to another portfolio', async () => {
  const first = await ask<Portfolio>('POST', '/portfolios/', { name: '老人' })
  const second = await ask<Portfolio>('POST', '/portfolios/', { name: '家' })
  const deposit = { is_custom: true, name: '定期', original_amount: 100, custom_maturity_date: '2025-01-10' }
  const { id } = await ask<Asset>('POST', '/assets/', { portfolio_id: first.id, ...deposit })
  setDay('2025-01-03')
  const reminder = async () => (await messages()).find(({ title }) => title === '还有 7 天到期')
  expect(await reminder()).toMatchObject({ action_data: { params: { id: first.id, assetId: id } } })
  await ask('POST', `/assets/${id}/move`, { target_portfolio_id: second.id })
  expect(await reminder()).toMatchObject({ action_data: { params: { id: second.id, assetId: id } } })
})
