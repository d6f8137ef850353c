export interface StoredValue {
  id: string
  valued_on: string
  value: number
  remark: string | null
}

export interface StoredValuation {
  id: string
  name: string
  currency: string
  counts_in_total: boolean
  remark: string | null
  create_time: string
  /** At most one per day, oldest first. */
  values: StoredValue[]
}
