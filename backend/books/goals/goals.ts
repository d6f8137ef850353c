import type { GoalConflict, GoalLink } from '../../../src/api/goals'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readNumber, readOrder, readRecords, readText, type Body } from '../../input/body'
import { isCurrency } from '../../market/currencies'
import type { Holding } from '../../schema/assets'
import type { StoredGoal } from '../../schema/goals'
import { arrangedHoldings } from '../portfolios/portfolioRecord'

export const requireGoal = (account: Account, id: unknown): StoredGoal =>
  account.get('goals', id) ?? fail(404, '目标账户不存在或已删除')

/** In the user's order; new goals come last. */
export const listGoals = (account: Account): StoredGoal[] =>
  account
    .list('goals')
    .sort((one, other) => (one.sort_order ?? Infinity) - (other.sort_order ?? Infinity) || 0)

/** The linked holdings, including closed positions. A holding linked twice is included once. */
export function linkedTo({ links }: StoredGoal, holdings: Holding[]): Holding[] {
  const linked = new Set(links.map(({ target_type, target_id }) => `${target_type} ${target_id}`))
  return holdings.filter(
    ({ id, portfolio_id }) => linked.has(`asset ${id}`) || linked.has(`portfolio ${portfolio_id}`),
  )
}

/** The holdings that count towards a goal; closed positions don't. */
export const membersOf = (
  account: Account,
  goal: StoredGoal,
  holdings = arrangedHoldings(account),
): Holding[] => linkedTo(goal, holdings).filter((holding) => account.book.valuation(holding).value.own !== 0)

function readGoal(body: Body) {
  const name = readText(body.name, '名称', 100).trim()
  if (!name) fail(422, '请填写名称')
  const target_amount = round(readNumber(body.target_amount, '目标金额') ?? 0, 2)
  if (target_amount <= 0) fail(422, '目标金额需大于 0')
  const target_currency = body.target_currency ?? 'CNY'
  if (!isCurrency(target_currency)) fail(422, '不支持该币种')
  return { name, target_amount, target_currency }
}

export function addGoal(account: Account, body: Body): StoredGoal {
  const goal: StoredGoal = {
    id: account.newId(),
    ...readGoal(body),
    description: '',
    target_date: body.target_date ? readDate(body.target_date, '目标日期') : null,
    show_returns: false,
    links: [],
    start_date: account.today,
  }
  account.put('goals', goal.id, goal)
  return goal
}

/** Replaces name, amount and currency. Other fields stay unchanged if they are missing. */
export function changeGoal(account: Account, id: string, body: Body): void {
  const before = requireGoal(account, id)
  const date = body.target_date ? readDate(body.target_date, '目标日期') : before.target_date
  account.put('goals', id, {
    ...before,
    ...readGoal(body),
    target_date: body.target_date_clear === true ? null : date,
    description: 'description' in body ? readText(body.description, '描述').trim() : before.description,
    show_returns: typeof body.show_returns === 'boolean' ? body.show_returns : before.show_returns,
  })
}

export function removeGoal(account: Account, id: string): void {
  requireGoal(account, id)
  account.remove('goals', id)
}

/** Replaces all links. Links to deleted assets are skipped. */
export function linkMembers(account: Account, id: string, body: Body): void {
  const goal = requireGoal(account, id)
  const links = new Map<string, GoalLink>()
  for (const link of readRecords(body.links, '资产')) {
    const target_type = oneOf(link.target_type, ['portfolio', 'asset'], '资产类型')
    const target_id = String(link.target_id)
    const exists =
      target_type === 'asset' ? account.book.holding(target_id) : account.get('portfolios', target_id)
    if (exists) links.set(`${target_type} ${target_id}`, { target_type, target_id })
  }
  account.put('goals', id, { ...goal, links: [...links.values()] })
}

export function orderGoals(account: Account, body: Body): void {
  const positions = readOrder(body.items)
  for (const goal of account.list('goals')) {
    const sort_order = positions.get(goal.id)
    if (sort_order !== undefined) account.put('goals', goal.id, { ...goal, sort_order })
  }
}

/** Which of these assets already count towards other goals. */
export function conflictsOf(account: Account, assetIds: string[], goalId?: string): GoalConflict[] {
  const holdings = arrangedHoldings(account)
  const others = listGoals(account)
    .filter(({ id }) => id !== goalId)
    .map((goal) => ({ name: goal.name, members: new Set(membersOf(account, goal, holdings)) }))
  return assetIds.flatMap((id) => {
    const holding = account.book.holding(id)
    const overlapping = holding ? others.filter(({ members }) => members.has(holding)) : []
    if (!holding || !overlapping.length) return []
    const target_name = account.book.nameOf(holding)
    return [{ target_id: id, target_name, other_goals: overlapping.map(({ name }) => ({ name })) }]
  })
}
