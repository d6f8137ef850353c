/** A stored cash account. Its balance is calculated from the entries. */
export interface StoredCashAccount {
  id: string
  currency: string
  enabled: boolean
  interest_enabled: boolean
  annual_rate: number | null
  interest_days_basis: number
  /**
   * The interest terms with their start dates, oldest first: a new rate doesn't change the interest of earlier days.
   */
  interest_terms?: InterestTerm[]
}

export interface InterestTerm {
  since: string
  /** 0 for no interest. */
  annual_rate: number
  days_basis: number
}
