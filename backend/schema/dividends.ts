/** What the user said of one dividend of a holding, under the id of the dividend. */
export interface StoredDividend extends Partial<SaidFigures> {
  id: string
  asset_id: string
  ex_date: string
  note: string
}

/** Missing where the user only noted something: then the market or the transaction tells. */
export interface SaidFigures {
  /** Per unit, in `currency`. */
  cash_div_tax: number
  currency: string
  quantity: number
  /** Received after tax, where the user typed it. */
  actual_amount: number | null
  /** Of what was received, where it isn't `currency`. */
  actual_currency: string | null
  /** From `currency` to CNY, where the user knows better than the market. */
  exchange_rate: number | null
}

export type SaidDividend = StoredDividend & SaidFigures
