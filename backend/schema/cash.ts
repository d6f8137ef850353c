/** A cash account as it is kept. Balances follow from the entries. */
export interface StoredCashAccount {
  id: string
  currency: string
  enabled: boolean
  interest_enabled: boolean
  annual_rate: number | null
  interest_days_basis: number
  /** What was agreed and since when, oldest first: a new rate doesn't change what earlier days earned. */
  interest_terms?: InterestTerm[]
}

interface InterestTerm {
  since: string
  /** 0 while no interest is reckoned. */
  annual_rate: number
  days_basis: number
}
