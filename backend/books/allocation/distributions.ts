import type { AllocationOverview, AllocationSlice, SourceSplit } from '../../../src/api/allocation'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { mainCurrency } from '../display'
import { groupBy } from '../groupBy'
import { totalOf } from '../totals'
import { wealthOf, type Wealth } from '../wealth'
import { allOwned, largestFirst, partOf, type Owned } from './ownedAssets'

const distributions = ['category', 'market', 'risk'] as const
export type Distribution = (typeof distributions)[number]

/** Classes that combine several categories. All other categories form one class. */
const classes = [
  { key: 'equity', name: '权益类', unites: ['权益类', '股票类'] },
  { key: 'fixed_income', name: '固收类', unites: ['固收类', '债券类'] },
  { key: 'cash', name: '现金类', unites: ['现金类', '货币类'] },
  { key: 'mixed', name: '混合类', unites: ['混合类'] },
]
const otherClass = { key: 'other', name: '其他' }
const colors = [
  ...['#5B8FF9', '#5AD8A6', '#F6BD16', '#E8684A', '#6DC8EC', '#9270CA', '#FF9D4D', '#269A99'],
  ...['#FF99C3', '#A0D911'],
]
export const colorAt = (index: number) => colors[index % colors.length]!

/** Listed assets are always included, others only if they have the attribute. */
const isIncluded = (owned: Owned, by: Distribution) => Boolean(owned.instrument || owned[by])

function sliceOf(owned: Owned, by: Distribution): { key: string; name: string } {
  const value = owned[by] || otherClass.name
  if (by !== 'category') return { key: value, name: value }
  return classes.find(({ unites }) => unites.includes(value)) ?? otherClass
}

export interface Slice {
  key: string
  name: string
  parts: Owned[]
  value: Owned['value']
}

export function slicesBy(owned: Owned[], by: Distribution): Slice[] {
  const included = owned.filter((one) => isIncluded(one, by))
  return [...groupBy(included, (one) => sliceOf(one, by).key)]
    .map(([key, parts]) => {
      const sorted = parts.sort(largestFirst)
      return { key, name: sliceOf(parts[0]!, by).name, parts: sorted, value: totalOf(parts) }
    })
    .sort(largestFirst)
}

/** E.g. "占总资产 12.5%". */
export const shareLabel = (whole: string, percent: number) => `占${whole} ${round(percent, 1).toFixed(1)}%`

/** A percentage of total assets. */
export const ratioOf = ({ shareOf }: Wealth, cny: number) => shareOf(cny) * 100

const sliceRecords = (wealth: Wealth, slices: Slice[]): AllocationSlice[] =>
  slices.map(({ key, name, value }, index) => ({
    key,
    name,
    color: colorAt(index),
    ratio: ratioOf(wealth, value.cny),
    value: value.cny,
    display_value: value.display,
  }))

export const distributionsOf = (wealth: Wealth, owned: Owned[]) => ({
  categories: sliceRecords(wealth, slicesBy(owned, 'category')),
  markets: sliceRecords(wealth, slicesBy(owned, 'market')),
  risks: sliceRecords(wealth, slicesBy(owned, 'risk')),
})

/** The totals of listed assets and of all others, including cash. */
function sourceSplit(owned: Owned[]): SourceSplit {
  const total = totalOf(owned)
  const system = totalOf(owned.filter(({ instrument }) => instrument))
  const custom = totalOf(owned.filter(({ instrument }) => !instrument))
  return {
    total_amount: total.cny,
    display_total_amount: total.display,
    system_amount: system.cny,
    display_system_amount: system.display,
    custom_amount: custom.cny,
    display_custom_amount: custom.display,
  }
}

export const splitBy = (owned: Owned[], by: Distribution): SourceSplit =>
  sourceSplit(owned.filter((one) => isIncluded(one, by)))

export function allocationOverview(account: Account): AllocationOverview {
  const currency = mainCurrency(account)
  const wealth = wealthOf(account, currency)
  const owned = allOwned(account, currency)
  const uncovered = owned.filter((one) => !distributions.some((by) => isIncluded(one, by)))
  const total = totalOf(owned)
  const rest = totalOf(uncovered)
  const analyzed = totalOf(owned.filter((one) => !uncovered.includes(one)))
  return {
    display_currency: currency,
    summary: {
      total_amount: wealth.total.cny,
      display_total_amount: wealth.total.display,
      analyzed_amount: analyzed.cny,
      display_analyzed_amount: analyzed.display,
      analyzed_ratio: partOf(analyzed, total),
    },
    ...distributionsOf(wealth, owned),
    uncovered: rest.cny
      ? [
          {
            key: 'unset',
            name: '未设置属性的自定义资产',
            ratio: partOf(rest, total),
            value: rest.cny,
            display_value: rest.display,
          },
        ]
      : [],
  }
}
