import { getCashAccounts } from '@/api/cash'
import type { MutationContext } from '@/composables/useMutation'
import { call } from '@/utils/call'
import { invalidateQueries } from '@/utils/queryCache'

/**
 * Returns the id of the cash account in a currency, and creates it if necessary. Only call this after a decision by
 * the user.
 */
export async function openCashAccount(
  currency: string,
  options: Partial<MutationContext>,
): Promise<string | undefined> {
  const params = { ensure: true, include_disabled: false, currency }
  // Refetch even after a failure: the account may have been created although the response was lost.
  const accounts = await call(getCashAccounts, params, options).finally(() =>
    invalidateQueries(getCashAccounts.path),
  )
  return accounts[0]?.id
}
