/** What the user said of one dividend of a holding. There is one for each ex-dividend date, which names it. */
export interface StoredDividend {
  id: string
  asset_id: string
  ex_date: string
  /** Per unit, in `currency`. */
  cash_div_tax: number
  currency: string
  quantity: number
  note: string
  /** Received after tax, where the user typed it. */
  actual_amount: number | null
  /** Of what was received, where it isn't `currency`. */
  actual_currency: string | null
  /** From `currency` to CNY, where the user knows better than the market. */
  exchange_rate: number | null
}
