import type { Account } from '../../account'
import { chinaDate } from '../../market/calendar'
import type { Possession } from '../possessions'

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
  /** One a day at most, oldest first. */
  values: StoredValue[]
}

export const possessionOf = ({ id, name, currency, values, create_time }: StoredValuation): Possession => ({
  key: id,
  name,
  kind: '估值资产',
  currency,
  worth: values.map(({ valued_on: date, value }) => ({ date, value })),
  recorded_on: chinaDate(create_time),
})

/** Those that their owner counts in total assets. */
export const countedValuations = (account: Account): Possession[] =>
  account
    .list('valuations')
    .filter(({ counts_in_total }) => counts_in_total)
    .map(possessionOf)
