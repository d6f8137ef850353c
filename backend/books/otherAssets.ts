import type { Account } from '../accounts/account'
import { countedPolicies } from './insurance/countedPolicies'
import type { OtherAsset } from './otherAsset'
import { countedValuations } from './valuations/countedValuations'

export const otherAssetsOf = (account: Account): OtherAsset[] => [
  ...countedPolicies(account),
  ...countedValuations(account),
]
