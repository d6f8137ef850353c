/** The user's data about a dividend of a holding. It has the dividend's id. */
export interface StoredDividend extends Partial<EnteredFigures> {
  id: string
  asset_id: string
  ex_date: string
  note: string
}

/** The figures are missing if the user only added a note. They come from the market data or the transaction then. */
export interface EnteredFigures {
  /** Before tax per unit, in `currency`. */
  cash_div_tax: number
  currency: string
  quantity: number
  /** The amount after tax, if the user typed it. */
  actual_amount: number | null
  /** The currency of `actual_amount`, if it differs from `currency`. */
  actual_currency: string | null
  /** The user's rate from `currency` to CNY; null for the market's. */
  exchange_rate: number | null
}

export type EnteredDividend = StoredDividend & EnteredFigures
