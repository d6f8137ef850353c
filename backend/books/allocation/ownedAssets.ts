import type { Account } from '../../accounts/account'
import { findInstrument, type Instrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { cashParts } from '../cash/cash'
import { mainCurrency, toDisplayCurrency } from '../display'
import { otherAssetClass, worthToday } from '../otherAsset'
import { otherAssetsOf } from '../otherAssets'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { sumOf, type Total } from '../totals'

/** Any part of total assets: a holding, cash or another asset, with the attributes for grouping. */
export interface Owned {
  key: string
  holding?: Holding
  /** Only for listed assets. */
  instrument?: Instrument
  name: string
  portfolio: string
  value: Total
  /** `category`, `market` and `risk` are empty if unknown. */
  category: string
  market: string
  risk: string
}

/** All assets with a positive value. Overdrawn accounts are excluded. */
export function allOwned(
  account: Account,
  currency = mainCurrency(account),
  otherAssets = otherAssetsOf(account),
): Owned[] {
  const { book, today } = account
  const portfolios = portfolioNames(account)
  const holdings = book.holdings().map((holding): Owned => {
    const instrument = findInstrument(holding.system_asset_id)
    const { value } = book.valuation(holding)
    return {
      key: holding.id,
      holding,
      instrument,
      name: book.nameOf(holding),
      portfolio: portfolios.get(holding.portfolio_id) ?? '',
      value: { cny: value.cny, display: toDisplayCurrency(currency, value, holding, today) },
      category: holding.custom_asset_category || instrument?.category || '',
      market: holding.custom_invest_market || instrument?.investMarket || '',
      risk: holding.custom_risk_level || instrument?.riskLevel || '',
    }
  })
  const cash = cashParts(account).map((accounts): Owned => {
    const only = accounts.length === 1 ? `（${accounts[0]!.currency}）` : ''
    return {
      key: `cash ${only}`,
      name: `现金账户${only}`,
      portfolio: '',
      value: sumOf(accounts),
      category: '现金类',
      market: '',
      risk: '低风险',
    }
  })
  const others = otherAssets.map((asset): Owned => ({
    key: asset.key,
    name: asset.name,
    portfolio: '',
    value: worthToday(asset, currency, today),
    category: otherAssetClass,
    market: '',
    risk: '',
  }))
  return [...holdings, ...cash, ...others].filter(({ value }) => value.cny > 0)
}

export const largestFirst = (one: { value: Total }, other: { value: Total }) =>
  other.value.cny - one.value.cny

/** A percentage; 0 if the total is 0. */
export const partOf = (part: Total, whole: Total): number =>
  whole.cny > 0 ? (part.cny / whole.cny) * 100 : 0
