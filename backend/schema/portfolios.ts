import type { Portfolio, PortfolioDisplaySettings } from '../../src/api/portfolios'

export type StoredPortfolio = Required<
  Pick<
    Portfolio,
    | 'id'
    | 'name'
    | 'description'
    | 'color'
    | 'avatar_icon'
    | 'avatar_text'
    | 'goal_amount'
    | 'goal_currency'
    | 'create_time'
  >
> & {
  tags: { tagTypeId: string; tagValueId: string }[]
  xirr_enabled: boolean
  sort_order?: number
  settings: PortfolioDisplaySettings
}
