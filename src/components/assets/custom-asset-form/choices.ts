import { assetClassOptions, investMarketOptions, riskLevelOptions } from '@/services/assets/assetAttributes'
import { interestDaysBasisOptions, type CustomAssetForm } from '@/services/assets/customAsset'
import { assetCurrencies } from '@/services/portfolios/portfolioForm'

export type ChoiceField = 'currency' | 'category' | 'market' | 'risk' | 'basis'

export interface Choice {
  title: string
  value: string | number
  options: { value: string | number; label: string }[]
}

/** What the one list of choices shows for the field that was tapped. */
export function choicesOf(field: ChoiceField, form: CustomAssetForm): Choice {
  switch (field) {
    case 'currency':
      return { title: '币种', value: form.original_currency, options: assetCurrencies }
    case 'category':
      return { title: '资产大类', value: form.category, options: assetClassOptions }
    case 'market':
      return { title: '投资市场', value: form.market, options: investMarketOptions }
    case 'risk':
      return { title: '风险等级', value: form.risk, options: riskLevelOptions }
    case 'basis':
      return { title: '计息基数', value: form.interest_days_basis, options: interestDaysBasisOptions }
  }
}
