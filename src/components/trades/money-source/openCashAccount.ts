import { getCashAccounts } from '@/api/cash'
import type { MutationContext } from '@/composables/useMutation'
import { call } from '@/utils/call'
import { invalidateQueries } from '@/utils/queryCache'

/** The cash account of a currency, opened where there is none yet. Only what the user decides does that. */
export async function openCashAccount(
  currency: string,
  how: Partial<MutationContext>,
): Promise<string | undefined> {
  const question = { ensure: true, include_disabled: false, currency }
  // It may be open also when no answer came.
  const known = await call(getCashAccounts, question, how).finally(() =>
    invalidateQueries(getCashAccounts.path),
  )
  return known[0]?.id
}
