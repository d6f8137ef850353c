/** The options for home's main figure and for the savings goal. */
export const wealthKinds = [
  { value: 'total', label: '总资产' },
  { value: 'net', label: '净资产' },
] as const
export type WealthKind = (typeof wealthKinds)[number]['value']

const kindOf = (stored: unknown) => wealthKinds.find(({ value }) => value === stored) ?? wealthKinds[0]
export const readWealthKind = (stored: unknown): WealthKind => kindOf(stored).value
export const wealthName = (kind: WealthKind): string => kindOf(kind).label
