import {
  getConfigurationAnalysis,
  getConfigurationAssetDetail,
  getConfigurationContribution,
  getConfigurationEquity,
  getConfigurationFundHoldings,
  getConfigurationIndexDetail,
  getConfigurationOverview,
  type IndustryStandard,
} from '../../src/api/allocation'
import { allocationAnalysis, equityLookThrough } from '../books/allocation/allocation'
import { fundHoldings, indexDetail } from '../books/allocation/disclosures'
import { allocationOverview } from '../books/allocation/distributions'
import { assetBreakdown, contributionDetail } from '../books/allocation/origins'
import { serve } from '../http/serve'

const readStandard = (value: unknown): IndustryStandard => (value === 'gics' ? 'gics' : 'sw')

/** The composition of the user's assets, including the companies within funds. */
export const allocation = [
  serve(getConfigurationAnalysis, ({ account, industry_standard }) =>
    allocationAnalysis(account, readStandard(industry_standard)),
  ),
  serve(getConfigurationOverview, ({ account }) => allocationOverview(account)),
  serve(getConfigurationAssetDetail, ({ account, type = '', key = '' }) =>
    assetBreakdown(account, type, key),
  ),
  serve(getConfigurationEquity, ({ account, industry_standard }) =>
    equityLookThrough(account, readStandard(industry_standard)),
  ),
  serve(getConfigurationContribution, ({ account, type = '', key = '', view, industry_standard }) =>
    contributionDetail(account, {
      type,
      key,
      view: view === 'underlying' ? 'underlying' : 'source',
      standard: readStandard(industry_standard),
    }),
  ),
  serve(getConfigurationIndexDetail, ({ account, index_code = '' }) => indexDetail(account, index_code)),
  serve(getConfigurationFundHoldings, ({ account, fund_code = '' }) => fundHoldings(account, fund_code)),
]
