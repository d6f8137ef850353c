import type { ConcentrationReport, IndustryStandard, TopStock } from '../../../src/api/allocation'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { apportion } from '../../market/apportion'
import { findCompany, type Company } from '../../market/companies'
import { fundReport, indexContents, type Contents } from '../../market/fundContents'
import { indexOf, type Index } from '../../market/indexes'
import type { Instrument } from '../../market/instruments'
import { groupBy } from '../groupBy'
import { type Total, totalOf } from '../totals'
import { largestFirst, partOf, type Owned } from './ownedAssets'

/** How a holding leads to companies: it is a share, a fund that tracks an index, or an actively managed fund. */
export type HoldingMethod = 'direct' | 'index' | 'active'

/** An equity holding and the known companies in it. */
export interface Equity {
  owned: Owned
  instrument: Instrument
  method: HoldingMethod
  /** The index whose weights are used. Undefined if the fund's own report is used instead. */
  index?: Index
  contents?: Contents
  exposures: Exposure[]
}

/** The user's investment in one company through one holding. */
export interface Exposure {
  equity: Equity
  company: Company
  /** A percentage of the holding. */
  weight: number
  value: Total
}

function holdingMethodOf({ investType }: Instrument): HoldingMethod | undefined {
  if (investType === '股票') return 'direct'
  if (investType === '股票型-指数' || investType === 'QDII-指数') return 'index'
  return investType === '混合型-偏股' ? 'active' : undefined
}

/** All holdings that invest in equity, whatever category the user gave them. */
export function lookThrough({ today }: Account, owned: Owned[]): Equity[] {
  return owned.flatMap((one) => {
    const { instrument } = one
    const method = instrument && holdingMethodOf(instrument)
    if (!method) return []
    const index = indexOf(instrument)
    const contents = index ? indexContents(index, today) : fundReport(instrument, today)
    const equity: Equity = { owned: one, instrument, method, index, contents, exposures: [] }
    const itself = method === 'direct' ? findCompany(instrument.code) : undefined
    equity.exposures = itself
      ? [{ equity, company: itself, weight: 100, value: one.value }]
      : exposuresOf(equity, contents?.weights ?? [])
    return [equity]
  })
}

const cache = new WeakMap<Contents['weights'], { parts: Contents['weights']; percents: number[] }>()
function byIndustry(weights: Contents['weights']) {
  const cached = cache.get(weights)
  if (cached) return cached
  const parts = [...weights].sort((one, other) => one.company.place - other.company.place)
  const sorted = { parts, percents: parts.map(({ weight }) => weight) }
  cache.set(weights, sorted)
  return sorted
}

function exposuresOf(equity: Equity, weights: Contents['weights']): Exposure[] {
  const { value } = equity.owned
  const { parts, percents } = byIndustry(weights)
  const cny = apportion(value.cny, percents, 100)
  const display = value.display === value.cny ? cny : apportion(value.display, percents, 100)
  return parts.map(({ company, weight }, index) => {
    const value = { cny: cny[index]!, display: display[index]! }
    return { equity, company, weight, value }
  })
}

export const allExposures = (equities: Equity[]) => equities.flatMap(({ exposures }) => exposures)

export const equityTotal = (equities: Equity[]) => totalOf(equities.map(({ owned }) => owned))

/** A company's name; for foreign companies, the variant that the user chose in the settings. */
export const companyNames =
  (account: Account) =>
  ({ name, displayName }: Pick<Company, 'name' | 'displayName'>): string =>
    (account.setting('us_asset_display_name_enabled') !== false && displayName) || name

export interface Share {
  company: Company
  exposures: Exposure[]
  value: Total
}

export const sharesOf = (exposures: Exposure[]): Share[] =>
  [...groupBy(exposures, ({ company }) => company.code).values()]
    .map((group) => ({ company: group[0]!.company, exposures: group, value: totalOf(group) }))
    .sort(largestFirst)

export interface Industry {
  name: string
  exposures: Exposure[]
  value: Total
}

export const industriesOf = (exposures: Exposure[], standard: IndustryStandard): Industry[] =>
  [...groupBy(exposures, ({ company }) => company[standard])]
    .map(([name, group]) => ({ name, exposures: group, value: totalOf(group) }))
    .sort(largestFirst)

export const topStocks = (
  account: Account,
  shares: Share[],
  penetrated: Total,
  standard: IndustryStandard,
): TopStock[] =>
  shares.map(({ company, exposures, value }) => ({
    key: company.code,
    code: company.code,
    name: companyNames(account)(company),
    value: value.cny,
    display_value: value.display,
    ratio: partOf(value, penetrated),
    source_count: exposures.length,
    industry: company[standard],
  }))

const levels = ['very_low', 'low', 'mid', 'high', 'very_high'] as const
/** The percentages at which the next level of concentration begins. */
const steps = { top10: [20, 35, 50, 70], industries: [35, 50, 65, 80] }

/** Rates the largest companies and the largest industries; the worse result counts. */
export function concentration(shares: Share[], industries: Industry[], penetrated: Total) {
  const shareOfLargest = (parts: { value: Total }[], count: number) =>
    partOf(totalOf(parts.slice(0, count)), penetrated)
  const top10_ratio = shareOfLargest(shares, 10)
  const top3_industry_ratio = shareOfLargest(industries, 3)
  const countReached = (ratio: number, bounds: number[]) => bounds.filter((bound) => ratio >= bound).length
  const verdict = Math.max(
    countReached(top10_ratio, steps.top10),
    countReached(top3_industry_ratio, steps.industries),
  )
  const squares = industries.map(({ value }) => partOf(value, penetrated) ** 2)
  return {
    level: levels[verdict]!,
    metrics: {
      industry_hhi: sum(squares, 0),
      top10_ratio,
      top3_industry_ratio,
      effective_count: shares.length,
    },
  } satisfies ConcentrationReport
}
