import { expect, onTestFinished, test, vi } from 'vitest'
import { openTestAccount } from '../accounts/testAccount'
import { bookDueEntries } from './dueEntries'
import { newHolding } from './holding'
import { executionPage } from './plans/corrections'
import { addPlan } from './plans/plans'

test('a damaged record stops neither requests nor other due entries, and is logged once', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  let today = '2026-03-02'
  const account = openTestAccount(() => today)
  account.book.saveHolding({ ...newHolding, id: 'a', portfolio_id: 'p', name: '活期', create_time: '' })
  const daily = { frequency: 'daily', execution_day_type: 'calendar_day', start_date: '2026-03-02' }
  const plan = addPlan(account, 'a', { type: 'deposit', amount: 10, ...daily })
  const damaged = { id: 'damaged', asset_id: 'missing', next_execute_date: '2026-03-02' }
  account.put('recurring_plans', damaged.id, { ...plan, ...damaged })
  const executions = () => {
    // Each request begins with this.
    bookDueEntries(account)
    bookDueEntries(account)
    return executionPage(account, {}).items.map(({ date, status }) => [date, status])
  }
  expect(executions()).toEqual([['2026-03-02', 'executed']])
  const [executed] = account.list('plan_executions')
  const waiting = { ...executed!, id: 'waiting', asset_id: 'missing', status: 'pending' } as const
  account.put('plan_executions', waiting.id, waiting)
  today = '2026-03-03'
  expect(executions()).toEqual([
    ['2026-03-03', 'executed'],
    ['2026-03-02', 'executed'],
  ])
  expect(account.get('plan_executions', waiting.id)).toEqual(waiting)
  expect(logged.mock.calls.map(([text]) => text as string)).toEqual([
    expect.stringContaining('recurring_plans damaged'),
    expect.stringContaining('plan_executions waiting'),
  ])
})
