import type { FundHoldings, IndexDetail } from '../../../src/api/allocation'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fundReport, indexContents } from '../../market/fundContents'
import { findIndex } from '../../market/indexes'
import { instruments } from '../../market/instruments'
import { mainCurrency } from '../display'
import { totalOf } from '../totals'
import { companyNames } from './lookThrough'
import { allOwned, largestFirst } from './ownedAssets'

/** The functions below return the components of an index or a fund, with the user's investment in it. */

export function indexDetail(account: Account, code: string): IndexDetail {
  const currency = mainCurrency(account)
  const index = findIndex(code)
  if (!index) {
    return { display_currency: currency, constituents: [], my_holdings: [], my_total_amount: 0 }
  }
  const { weights, date } = indexContents(index, account.today)
  const trackers = allOwned(account, currency)
    .filter(({ instrument }) => instrument && index.trackers.includes(instrument.id))
    .sort(largestFirst)
  const total = totalOf(trackers)
  const nameOf = companyNames(account)
  return {
    display_currency: currency,
    index: {
      name: index.name,
      code,
      frequency: index.frequency,
      trade_date: date,
      component_count: weights.length,
      weight_sum: sum(weights.map(({ weight }) => weight)),
    },
    constituents: weights.map(({ company, weight }) => ({
      code: company.code,
      name: nameOf(company),
      weight,
    })),
    my_holdings: trackers.map(({ key, name, instrument, value }) => ({
      asset_id: key,
      name,
      code: instrument!.code,
      holding_amount: value.cny,
      display_holding_amount: value.display,
    })),
    my_total_amount: total.cny,
    display_my_total_amount: total.display,
  }
}

export function fundHoldings(account: Account, code: string): FundHoldings {
  const currency = mainCurrency(account)
  const fund = instruments.find((one) => one.code === code && one.investType !== '股票')
  const total = totalOf(allOwned(account, currency).filter(({ instrument }) => instrument?.code === code))
  const report = fund && fundReport(fund, account.today)
  const nameOf = companyNames(account)
  const holdings = (report?.weights ?? []).map(({ company, weight }) => ({
    code: company.code,
    name: nameOf(company),
    ratio: weight,
  }))
  return {
    display_currency: currency,
    fund: fund && {
      name: fund.name,
      invest_type: fund.investType,
      holdings_count: holdings.length,
      ...(report && {
        disclosure: report.isWhole ? 'full' : 'top10',
        report_date: report.date,
        report_type: report.isWhole ? '全部持仓' : '前十大重仓股',
        top10_ratio: sum(holdings.slice(0, 10).map(({ ratio }) => ratio)),
      }),
    },
    holdings,
    has_data: holdings.length > 0,
    my_amount: total.cny,
    display_my_amount: total.display,
  }
}
