import type { Account } from '../accounts/account'
import { countedPolicies } from './insurance/countedPolicies'
import type { Possession } from './possession'
import { countedValuations } from './valuations/countedValuations'

export const possessionsOf = (account: Account): Possession[] => [
  ...countedPolicies(account),
  ...countedValuations(account),
]
