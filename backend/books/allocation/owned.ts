import type { Account } from '../../accounts/account'
import { findInstrument, type Instrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { cashParts } from '../cash/cash'
import { mainCurrency, toDisplayCurrency } from '../display'
import { otherAssetClass, worthToday } from '../otherAsset'
import { otherAssetsOf } from '../otherAssets'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { sumOf, type Total } from '../totals'

/** A holding, cash or whatever else counts in total assets, by the attributes that an allocation groups it by. */
export interface Owned {
  key: string
  /** None of what lies in no portfolio. */
  holding?: Holding
  /** None of what the user values by hand. */
  instrument?: Instrument
  name: string
  portfolio: string
  value: Total
  /** Each empty while nobody has said it. */
  category: string
  market: string
  risk: string
}

/** Everything that is worth something; what is overdrawn is no part of anything. */
export function allOwned(
  account: Account,
  currency = mainCurrency(account),
  possessions = otherAssetsOf(account),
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
  const others = possessions.map((possession): Owned => ({
    key: possession.key,
    name: possession.name,
    portfolio: '',
    value: worthToday(possession, currency, today),
    category: otherAssetClass,
    market: '',
    risk: '',
  }))
  return [...holdings, ...cash, ...others].filter(({ value }) => value.cny > 0)
}

export const largestFirst = (one: { value: Total }, other: { value: Total }) =>
  other.value.cny - one.value.cny

/** In percent; of nothing there is no part. */
export const partOf = (part: Total, whole: Total): number =>
  whole.cny > 0 ? (part.cny / whole.cny) * 100 : 0
