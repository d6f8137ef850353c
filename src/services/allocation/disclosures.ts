import type { FundHoldings } from '@/api/allocation'
import { isGiven } from '@/utils/figures'

export interface WeighedShare {
  code: string
  name: string
  weight: number | null
}

export function findConstituents(shares: WeighedShare[], keyword: string): WeighedShare[] {
  const searchText = keyword.trim().toLowerCase()
  return shares.filter(({ code, name }) =>
    [code, name].some((text) => text.toLowerCase().includes(searchText)),
  )
}

/** The user's investment in a fund's largest holding; undefined if the user doesn't hold the fund. */
export function largestShare({ my_amount, display_my_amount, holdings }: FundHoldings) {
  const [largest] = holdings
  const partOf = (amount: number) => (amount * (largest?.ratio ?? 0)) / 100
  const value = partOf(my_amount ?? 0)
  if (!largest || !value) return undefined
  return {
    name: largest.name,
    value,
    display_value: isGiven(display_my_amount) ? partOf(display_my_amount) : null,
  }
}
