import { sum } from '../../../src/api/numbers'
import type {
  PlanHealthLevel,
  PlanLevel,
  PlanNode,
  PlanNodeAsset,
  PlanTargets,
  RebalancePlan,
} from '../../../src/api/rebalancing'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readNumber, readRecords, readText, type Body } from '../../input/body'
import type { StoredRebalancePlan } from '../../schema/rebalancing'
import { allOwned, largestFirst, type Owned } from '../allocation/ownedAssets'
import { portfoliosIn, readScope, scopeOfToday } from '../charts/scope'
import { mainCurrency } from '../display'
import { countedPolicies } from '../insurance/countedPolicies'
import { totalOf } from '../totals'
import { allNodes, assetsInCategory, planTree } from './tree'

/**
 * The plan without deleted portfolios and tags, and without levels whose tag type was deleted, as all assets would be
 * unsorted there.
 */
export function requireRebalancePlan(account: Account, id: string): StoredRebalancePlan {
  const plan = account.get('rebalance_plans', id) ?? fail(404, '方案不存在或已删除')
  const scope = scopeOfToday(account, plan.scope)
  const exists = plan.hierarchy.map(({ field, tag_type_id }) =>
    Boolean(field || account.get('tag_types', tag_type_id)),
  )
  if (exists.every(Boolean) || !exists.includes(true)) return { ...plan, scope }
  return { ...plan, scope, ...withoutLevels(plan, exists) }
}

/**
 * Adds up the targets of categories that only differed on the removed levels. If some were set on a category and others
 * on its subcategories, the category gets all of them.
 */
function withoutLevels({ hierarchy, targets }: StoredRebalancePlan, exists: boolean[]) {
  const remaining = <Part>(parts: Part[]) => parts.filter((_, index) => exists[index])
  const shares = Object.entries(targets)
    .map(([path, target]) => ({ path: remaining(path.split('.')).join('.'), target }))
    .filter(({ path }) => path)
    .sort((one, other) => one.path.length - other.path.length)
  const merged: PlanTargets = {}
  for (const { path, target } of shares) {
    const category = Object.keys(merged).find((above) => `${path}.`.startsWith(`${above}.`)) ?? path
    merged[category] = sum([merged[category], target])
  }
  return { hierarchy: remaining(hierarchy), targets: merged }
}

/**
 * The assets that a plan includes. Cash and policies belong to no portfolio, and are excluded only if the plan
 * selects portfolios. Homes and cars are never included, as they aren't traded to rebalance.
 */
function ownedByPlan(account: Account, { scope }: StoredRebalancePlan): Owned[] {
  const included = new Set(portfoliosIn(account, scope).map(({ id }) => id))
  const includesOthers = scope.mode === 'all' || scope.mode === 'exclude'
  return allOwned(account, mainCurrency(account), countedPolicies(account)).filter(({ holding }) =>
    holding ? included.has(holding.portfolio_id) : includesOthers,
  )
}

export function rebalancePlan(account: Account, id: string): RebalancePlan {
  const plan = requireRebalancePlan(account, id)
  const { name, hierarchy, scope } = plan
  const owned = ownedByPlan(account, plan)
  const total = totalOf(owned)
  const tree = planTree(account, owned, plan)
  return {
    id,
    name,
    hierarchy: hierarchy.map((level) => withCurrentName(account, level)),
    tree,
    health: healthOf(tree),
    scope,
    as_of_date: account.today,
    total_value: total.cny,
    display_total_value: total.display,
    display_currency: mainCurrency(account),
  }
}

/** The user may have renamed the level's tag type. */
const withCurrentName = (account: Account, level: PlanLevel): PlanLevel => ({
  ...level,
  name: account.get('tag_types', level.tag_type_id)?.name ?? level.name,
})

const labels: Record<PlanHealthLevel, string> = {
  ok: '配置均衡',
  warning: '略有偏离',
  danger: '偏离较大',
  unset: '未设目标',
}

function healthOf(tree: PlanNode[]): RebalancePlan['health'] {
  const nodes = allNodes(tree)
  const gaps = nodes.flatMap(({ gap }) => (typeof gap === 'number' ? Math.abs(gap) : []))
  const isSet = nodes.some(({ target_ratio }) => typeof target_ratio === 'number')
  const widest = gaps.length ? Math.max(...gaps) : null
  if (isSet && widest === null) return { level: 'ok', label: '暂无资产', max_deviation: null }
  const level = !isSet ? 'unset' : widest! < 3 ? 'ok' : widest! <= 8 ? 'warning' : 'danger'
  return { level, label: labels[level], max_deviation: widest }
}

export function planNodeAssets(account: Account, id: string, path: string): PlanNodeAsset[] {
  const plan = requireRebalancePlan(account, id)
  const assets = assetsInCategory(account, ownedByPlan(account, plan), plan.hierarchy, path)
  return assets.sort(largestFirst).map(({ holding, instrument, name, portfolio, value }) => ({
    asset_id: holding?.id,
    name,
    code: instrument?.code ?? '',
    portfolio_name: portfolio,
    value: value.cny,
    display_value: value.display,
  }))
}

function readLevels(value: unknown): PlanLevel[] {
  const levels = readRecords(value, '分类维度').map((level): PlanLevel => {
    const name = readText(level.name, '维度名称', 50)
    if (level.source === 'user') {
      const tag_type_id = readText(level.tag_type_id, '标签类型') || fail(422, '请选择标签类型')
      return { source: 'user', field: null, tag_type_id, name }
    }
    const field = oneOf(level.field, ['asset_category', 'invest_market', 'risk_level'], '分类维度')
    return { source: 'system', field, tag_type_id: null, name }
  })
  if (!levels.length || levels.length > 5) fail(422, '请选择 1 到 5 个分类维度')
  const chosen = new Set(levels.map(dimensionKey))
  return chosen.size === levels.length ? levels : fail(422, '同一维度只能用一次')
}

const dimensionKey = ({ field, tag_type_id }: PlanLevel) => field ?? `tag ${tag_type_id}`

function readTargets(value: unknown): PlanTargets {
  const [targets] = readRecords([value ?? {}], '目标')
  const entries = Object.entries(targets!).map(([path, target]) => {
    const percent = readNumber(target, '目标占比') ?? fail(422, '请填写目标占比')
    return [path, percent >= 0 && percent <= 100 ? percent : fail(422, '目标占比须在 0 到 100 之间')]
  })
  return Object.fromEntries(entries) as PlanTargets
}

/** Saves the targets. Those of categories above other targets are calculated, so they aren't stored. */
export function saveTargets(account: Account, id: string, value: unknown) {
  const plan = requireRebalancePlan(account, id)
  const sent = readTargets(value)
  const isParent = (path: string) => Object.keys(sent).some((other) => other.startsWith(`${path}.`))
  const targets = Object.fromEntries(Object.entries(sent).filter(([path]) => !isParent(path)))
  // Rounding to one decimal may give slightly more than 100 %.
  if (sum(Object.values(targets)) > 100.05) fail(422, '所有目标之和不能超过 100%')
  account.put('rebalance_plans', id, { ...plan, targets })
}

const readName = ({ name }: Body) => readText(name, '方案名称', 50).trim() || fail(422, '请填写方案名称')

export function addRebalancePlan(account: Account, body: Body): { id: string } {
  const id = account.newId()
  const plan = { id, name: readName(body), hierarchy: readLevels(body.hierarchy) }
  account.put('rebalance_plans', id, { ...plan, scope: readScope((body.scope ?? {}) as Body), targets: {} })
  saveTargets(account, id, body.targets)
  return { id }
}

export function changeRebalancePlan(account: Account, id: string, body: Body) {
  const plan = requireRebalancePlan(account, id)
  const hierarchy = readLevels(body.hierarchy)
  const isSame = String(hierarchy.map(dimensionKey)) === String(plan.hierarchy.map(dimensionKey))
  const changed = { ...plan, name: readName(body), hierarchy, scope: readScope((body.scope ?? {}) as Body) }
  account.put('rebalance_plans', id, changed)
  if (body.targets || !isSame) saveTargets(account, id, body.targets)
}
