import { describe, expect, it } from 'vitest'
import type { Portfolio } from '@/api/portfolios'
import { editPortfolioForm, newPortfolioForm, portfolioPayload } from './portfolioForm'
import { describeGoal, goalShareText } from './portfolioGoal'

const stored: Portfolio = {
  id: '7',
  name: '养老',
  avatar_icon: 'rocket',
  goal_amount: 1000,
  goal_currency: 'USD',
}

describe('what the form of a portfolio sends', () => {
  it.each([
    ['a goal left out of a new one', { ...newPortfolioForm(), name: 'a' }, undefined, undefined],
    ['a goal emptied in an old one', { ...editPortfolioForm(stored), goalAmount: ' ' }, undefined, true],
    ['no goal, stored as 0', editPortfolioForm({ ...stored, goal_amount: 0 }), undefined, true],
    ['a goal kept', editPortfolioForm(stored), 1000, undefined],
    ['a goal typed', { ...newPortfolioForm(), name: 'a', goalAmount: '250.5' }, 250.5, undefined],
  ])('%s', (_, form, goal, cleared) => {
    const payload = portfolioPayload(form)
    expect(payload).toMatchObject({ name: form.name })
    expect('goal_amount' in payload ? payload.goal_amount : undefined).toBe(goal)
    expect('goal_clear' in payload ? payload.goal_clear : undefined).toBe(cleared)
  })

  it.each(['0', '-5', 'abc', '1,234', '1.2.3'])('refuses the goal "%s"', (goalAmount) => {
    expect(portfolioPayload({ ...newPortfolioForm(), name: 'a', goalAmount })).toEqual({
      problem: '目标金额需大于 0',
    })
  })

  it('only keeps the avatar fields of the chosen mode', () => {
    const form = editPortfolioForm({ ...stored, avatar_text: '老' })
    expect(portfolioPayload(form)).toMatchObject({ avatar_icon: 'rocket', avatar_text: null })
    expect(portfolioPayload({ ...form, avatarMode: 'text' })).toMatchObject({
      avatar_icon: null,
      avatar_text: '老',
    })
    expect(portfolioPayload({ ...form, avatarMode: 'text', avatarText: '  ' })).toMatchObject({
      avatar_icon: null,
      avatar_text: null,
    })
  })
})

describe('# texts about a goal', () => {
  const goal = (fields: Partial<Portfolio>) => ({ ...stored, goal_amount: 150_000, ...fields })

  it.each<[Partial<Portfolio>, string, string]>([
    [{ goal_progress: 37.5 }, '$15.0万 37.5% 62.5%', ' · 目标 37.5%'],
    [{ goal_progress: 99.96, goal_remaining: 40 }, '$15.0万 100.0% $40', ' · 目标 100.0%'],
    [{ goal_progress: 120 }, '$15.0万 120.0% 已达成', ' · 目标 已达成'],
    [
      { goal_progress: 100, goal_remaining: -3, goal_currency: 'JPY' },
      '¥15.0万 100.0% 已达成',
      ' · 目标 已达成',
    ],
    [{ goal_amount: 9999.6, goal_currency: 'CNY', goal_progress: 1 }, '¥10000 1.0% 99.0%', ' · 目标 1.0%'],
    [{ goal_amount: 500, goal_currency: 'THB', goal_progress: 1 }, 'THB 500 1.0% 99.0%', ' · 目标 1.0%'],
  ])('%j', (fields, onPage, inList) => {
    const { amount, progress, remaining } = describeGoal(goal(fields))
    expect(`${amount} ${progress} ${remaining}`).toBe(onPage)
    expect(goalShareText(goal(fields))).toBe(inList)
  })
})
