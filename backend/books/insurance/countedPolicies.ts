import { dayInChina, shiftDays } from '../../../src/api/days'
import type { Account } from '../../accounts/account'
import type { OtherAsset } from '../otherAsset'

/** The cash values that are included in total assets. A policy whose cover has ended has none. */
export const countedPolicies = (account: Account): OtherAsset[] =>
  account
    .list('policies')
    .filter(({ counts_in_total }) => counts_in_total)
    .map(({ id, name, worth, currency, create_time, surrendered_on, coverage_end_date }) => {
      const ends = [surrendered_on, coverage_end_date && shiftDays(coverage_end_date, 1)].filter(Boolean)
      const end = ends.sort()[0]
      return {
        key: id,
        name,
        kind: '保单现金价值',
        currency,
        worth: end ? [...worth.filter(({ date }) => date < end), { date: end, value: 0 }] : worth,
        recorded_on: dayInChina(create_time),
      }
    })
