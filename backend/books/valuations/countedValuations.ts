import { dayInChina } from '../../../src/api/days'
import type { Account } from '../../accounts/account'
import type { StoredValuation } from '../../schema/valuations'
import type { OtherAsset } from '../otherAsset'

export const assetOfValuation = ({
  id,
  name,
  currency,
  values,
  create_time,
}: StoredValuation): OtherAsset => ({
  key: id,
  name,
  kind: '估值资产',
  currency,
  worth: values.map(({ valued_on: date, value }) => ({ date, value })),
  recorded_on: dayInChina(create_time),
})

/** Assets that the user includes in total assets. */
export const countedValuations = (account: Account) => valuationsThat(account, true)
/** Assets that aren't included in total assets. */
export const uncountedValuations = (account: Account) => valuationsThat(account, false)

const valuationsThat = (account: Account, count: boolean): OtherAsset[] =>
  account
    .list('valuations')
    .filter(({ counts_in_total }) => counts_in_total === count)
    .map(assetOfValuation)
