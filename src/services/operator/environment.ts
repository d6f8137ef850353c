const colors: Record<string, string> = { local: '#10B981', test: '#F59E0B', prod: '#EF4444' }

/** Production is red, as actions there affect real users. */
export const environmentColor = (mode: string) => colors[mode] ?? '#6B7280'

export function hostOf(address: string): string {
  try {
    return new URL(address).host || address
  } catch {
    return address
  }
}
