import type { Once } from '@/composables/useWrite'
import { getCashAccounts } from '@/records/cash'
import { announceWrite } from '@/utils/answers'
import { call } from '@/utils/call'

/** The cash account of a currency, opened where there is none yet. Only what the user decides does that. */
export async function openCashAccount(currency: string, how: Partial<Once>): Promise<string | undefined> {
  const question = { ensure: true, include_disabled: false, currency }
  // It may be open also when no answer came.
  const known = await call(getCashAccounts, question, how).finally(() => announceWrite(getCashAccounts.path))
  return known[0]?.id
}
