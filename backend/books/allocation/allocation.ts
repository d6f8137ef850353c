import type {
  AllocationAnalysis,
  EquityLookThrough,
  EquitySummary,
  IndustryStandard,
} from '../../../src/api/allocation'
import type { ConfigurationSummary } from '../../../src/api/home'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { mainCurrency } from '../display'
import { type Total, totalOf } from '../totals'
import { wealthOf } from '../wealth'
import { colorAt, distributionsOf, ratioOf, splitBy } from './distributions'
import {
  allExposures,
  concentration,
  equityTotal,
  industriesOf,
  lookThrough,
  sharesOf,
  topStocks,
  type Equity,
  type Industry,
  type HoldingMethod,
} from './lookThrough'
import { allOwned, partOf } from './ownedAssets'

/** The user's investment in equity, by company and by industry, with its totals. */
function equityFigures(account: Account, standard: IndustryStandard) {
  const currency = mainCurrency(account)
  const owned = allOwned(account, currency)
  const equities = lookThrough(account, owned)
  const exposures = allExposures(equities)
  const penetrated = totalOf(exposures)
  const shares = sharesOf(exposures)
  const industries = industriesOf(exposures, standard)
  return {
    currency,
    owned,
    equities,
    penetrated,
    shares,
    industries,
    total: equityTotal(equities),
    concentration: penetrated.cny > 0 ? concentration(shares, industries, penetrated) : undefined,
  }
}

const summaryOf = (total: Total, penetrated: Total, equity_ratio: number): EquitySummary => ({
  equity_amount: total.cny,
  display_equity_amount: total.display,
  equity_ratio,
  penetrated_amount: penetrated.cny,
  display_penetrated_amount: penetrated.display,
  penetrated_ratio: partOf(penetrated, total),
})

const industrySlices = (industries: Industry[], penetrated: Total) =>
  industries.map(({ name, value }, index) => ({
    key: name,
    name,
    color: colorAt(index),
    ratio: partOf(value, penetrated),
    value: value.cny,
    display_value: value.display,
  }))

/** How much of an industry is held directly, and how much within funds. */
function exposureFields({ exposures }: Industry) {
  const direct = totalOf(exposures.filter(({ equity }) => equity.method === 'direct'))
  const fund = totalOf(exposures.filter(({ equity }) => equity.method !== 'direct'))
  return {
    direct_exposure: direct.cny,
    display_direct_exposure: direct.display,
    fund_exposure: fund.cny,
    display_fund_exposure: fund.display,
  }
}

export function allocationAnalysis(account: Account, standard: IndustryStandard): AllocationAnalysis {
  const { currency, owned, total, penetrated, shares, industries, ...equity } = equityFigures(
    account,
    standard,
  )
  const wealth = wealthOf(account, currency)
  const system = totalOf(owned.filter(({ instrument }) => instrument))
  // Total assets minus listed ones. Not added up from `owned`, which excludes overdrawn cash accounts.
  const custom = {
    cny: round(wealth.total.cny - system.cny, 2),
    display: round(wealth.total.display - system.display, 2),
  }
  return {
    display_currency: currency,
    asset_overview: {
      total_amount: wealth.total.cny,
      display_total_amount: wealth.total.display,
      system_amount: system.cny,
      display_system_amount: system.display,
      custom_amount: custom.cny,
      display_custom_amount: custom.display,
      system_ratio: ratioOf(wealth, system.cny),
      custom_ratio: ratioOf(wealth, custom.cny),
    },
    modules: {
      overview: {
        ...distributionsOf(wealth, owned),
        source_split: {
          category: splitBy(owned, 'category'),
          market: splitBy(owned, 'market'),
          risk: splitBy(owned, 'risk'),
        },
      },
      equity: {
        summary: total.cny > 0 ? summaryOf(total, penetrated, partOf(total, system)) : undefined,
        concentration: equity.concentration,
        top_industries: industrySlices(industries.slice(0, 5), penetrated),
        top_stocks: topStocks(account, shares.slice(0, 5), penetrated, standard),
      },
    },
  }
}

export const holdingMethods: { key: HoldingMethod; name: string; source: string }[] = [
  { key: 'direct', name: '直接持股', source: '直接持仓' },
  { key: 'index', name: '指数基金', source: '指数穿透' },
  { key: 'active', name: '主动基金', source: '主动基金穿透' },
]

export function equityLookThrough(account: Account, standard: IndustryStandard): EquityLookThrough {
  const { currency, total, equities, penetrated, shares, industries, ...equity } = equityFigures(
    account,
    standard,
  )
  const items = holdingMethods.flatMap(({ key, name }, index) => {
    const ofMethod = equities.filter(({ method }) => method === key)
    return ofMethod.length ? [penetrationItem(key, name, colorAt(index), ofMethod)] : []
  })
  return {
    display_currency: currency,
    summary: summaryOf(total, penetrated, ratioOf(wealthOf(account, currency), total.cny)),
    penetration_overview: {
      total: total.cny,
      display_total: total.display,
      chart_data: items.map(({ name, color, display_value: value }) => ({ name, color, value })),
      items,
    },
    concentration: equity.concentration,
    industries: industrySlices(industries, penetrated).map((slice, index) => ({
      ...slice,
      ...exposureFields(industries[index]!),
    })),
    top_stocks: topStocks(account, shares.slice(0, 50), penetrated, standard),
  }
}

function penetrationItem(key: HoldingMethod, name: string, color: string, equities: Equity[]) {
  const total = equityTotal(equities)
  return {
    key,
    name,
    color,
    drill_key: key,
    value: total.cny,
    display_value: total.display,
    penetrated_ratio: partOf(totalOf(allExposures(equities)), total),
  }
}

/** The concentration of the holdings, for the home page. */
export function configurationSummary(account: Account): ConfigurationSummary {
  const { owned, total, concentration: details } = equityFigures(account, 'sw')
  const system = totalOf(owned.filter(({ instrument }) => instrument))
  return {
    equity_ratio: partOf(total, system),
    top3_industry_ratio: details?.metrics.top3_industry_ratio ?? null,
    top10_ratio: details?.metrics.top10_ratio ?? null,
    industry_hhi: details?.metrics.industry_hhi ?? null,
    concentration_level: details?.level ?? '',
    has_penetrated: details !== undefined,
  }
}
