/** In the order of every currency list. */
export type Currency = 'CNY' | 'USD' | 'HKD' | 'EUR' | 'JPY' | 'GBP' | 'AUD' | 'CAD' | 'SGD' | 'CHF' | 'MOP'

/** Further values occur, for example the categories of custom assets. */
export type AssetType =
  | 'stock'
  | 'fund'
  | 'etf'
  | 'reits'
  | 'bond'
  | 'bond_cb'
  | 'gold'
  | 'precious_metal'
  | 'fund_hk'
  | 'stock_hk'
  | 'stock_us'
  | 'etf_hk'
  | 'cash'
  | 'commodity'
  | 'real_estate'
  | 'other'
  | 'custom'
  | (string & {})

export type MarketCode = 'a' | 'hk' | 'us'

export interface ExchangeRateQuote {
  /** CNY per unit of the currency. */
  rate: number
}

export interface TradingDayCheck {
  is_trading_day: boolean
  prev_trading_day: string
  next_trading_day: string
}
