import { beforeEach, expect, test } from 'vitest'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { createHolding } from '../assets/creation'
import { goalDetail, goalRecords } from './goalRecord'
import { addGoal, changeGoal, conflictsOf, linkMembers, orderGoals, requireGoal } from './goals'

let today: string
let account: Account

beforeEach(() => {
  today = '2026-01-01'
  account = openTestAccount(() => today)
})

const deposit = (name: string, amount: number) =>
  createHolding(account, { portfolio_id: 'p', is_custom: true, name, original_amount: amount }).id
const goal = (name: string, target_amount: number, more = {}) =>
  addGoal(account, { name, target_amount, target_currency: 'CNY', ...more }).id
const detail = (id: string) => goalDetail(account, requireGoal(account, id))
const asset = (target_id: string) => ({ target_type: 'asset', target_id })
const portfolio = { target_type: 'portfolio', target_id: 'p' }

test("counts an asset once, however it was linked, and a goal isn't reached if a cent is missing", () => {
  const one = deposit('活期', 60_000)
  deposit('定期', 39_999.99)
  const id = goal('换车', 100_000, { target_date: '2026-12-31' })
  expect(detail(id)).toMatchObject({ current_amount: 0, progress: 0, groups: [], time_progress: 0 })

  linkMembers(account, id, { links: [portfolio, asset(one), asset('gone')] })
  today = '2026-07-02'
  expect(detail(id)).toMatchObject({
    current_amount: 99_999.99,
    remaining: 0.01,
    achieved: false,
    progress: 99.99,
    time_progress: 50,
    days_left: 182,
    member_count: 2,
    links: [portfolio, asset(one)],
    groups: [
      { portfolio_name: '家', count: 2, amount: 99_999.99, assets: [{ ratio: 60 }, { ratio: 39.99999 }] },
    ],
  })

  deposit('零钱', 500)
  expect(detail(id)).toMatchObject({ achieved: true, remaining: -499.99, progress: 100.49 })
})

test("returns a deposit's rate in percent, like all other rates", () => {
  const terms = { interest_enabled: true, annual_rate: 0.0245, custom_start_date: '2025-12-01' }
  createHolding(account, {
    portfolio_id: 'p',
    is_custom: true,
    name: '定期',
    original_amount: 1000,
    ...terms,
  })
  const id = goal('换车', 100_000)
  linkMembers(account, id, { links: [portfolio] })
  expect(detail(id).groups[0]!.assets[0]!.returns).toMatchObject({ annual_rate: 2.45, daily_pnl: 0.07 })
})

test("an update keeps the fields that it doesn't contain, and removes the date only if it is empty", () => {
  const id = goal('养老', 100, { target_date: '2030-01-01' })
  linkMembers(account, id, { links: [portfolio] })
  const said = { name: ' 养老金 ', target_amount: 200, target_currency: 'USD' }
  changeGoal(account, id, { ...said, description: '慢慢来', show_returns: true })
  changeGoal(account, id, said)
  expect(requireGoal(account, id)).toMatchObject({
    name: '养老金',
    target_amount: 200,
    target_currency: 'USD',
    target_date: '2030-01-01',
    description: '慢慢来',
    show_returns: true,
    links: [portfolio],
  })
  changeGoal(account, id, { ...said, target_date_clear: true })
  expect(detail(id)).toMatchObject({ target_date: null, time_progress: null, days_left: null })
  for (const wrong of [{ name: ' ' }, { target_amount: 0 }, { target_currency: 'XXX' }]) {
    expect(() => changeGoal(account, id, { ...said, ...wrong })).toThrow()
  }
})

test('goals keep their order, and name the assets that count towards others', () => {
  const held = deposit('活期', 100)
  const first = goal('一', 10)
  const second = goal('二', 10)
  orderGoals(account, {
    items: [
      { id: second, sort_order: 1 },
      { id: first, sort_order: 2 },
    ],
  })
  goal('三', 10)
  expect(goalRecords(account).map(({ name }) => name)).toEqual(['二', '一', '三'])

  linkMembers(account, first, { links: [portfolio] })
  expect(conflictsOf(account, [held, 'gone'], first)).toEqual([])
  expect(conflictsOf(account, [held], second)).toEqual([
    { target_id: held, target_name: '活期', other_goals: [{ name: '一' }] },
  ])
})
