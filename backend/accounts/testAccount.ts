import { defaultDisplay } from '../books/display'
import { openStore } from '../storage/store'
import type { Account } from './account'
import { openAccounts } from './openAccounts'

/**
 * For tests: a new user with the portfolio "p". `day` can be a function, if the day changes during the test. For several
 * users, pass their store and different ids.
 */
export function openTestAccount(
  day: string | (() => string) = '2026-12-22',
  store = openStore(':memory:'),
  id = 'someone',
): Account {
  const today = typeof day === 'string' ? () => day : day
  const now = () => new Date(`${today()}T10:00:00+08:00`)
  const account = openAccounts(store, { now, today })(id)
  account.put('portfolios', 'p', {
    id: 'p',
    name: '家',
    description: '',
    color: '',
    avatar_icon: '',
    avatar_text: '',
    tags: [],
    goal_amount: null,
    goal_currency: 'CNY',
    create_time: '',
    xirr_enabled: false,
    settings: defaultDisplay,
  })
  return account
}
