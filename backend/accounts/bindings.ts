import type { MergeStrategy } from '../../src/api/account'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import type { Account } from './account'
import { mergeAccounts } from './mergeAccounts'
import { findByIdentity, userOf, type IdentityKind } from './users'

const ways: IdentityKind[] = ['phone', 'email', 'open_id', 'apple_id']

/**
 * From now on this identity, which its user has proven to be theirs, signs in here; the one before it doesn't. Of
 * another account that had it, a merge brings the ledger alone: its password and its other ways of signing in may be
 * those of somebody who had the number before.
 */
export function bind(
  context: Context,
  account: Account,
  kind: IdentityKind,
  identity: string,
  strategy: MergeStrategy,
): void {
  const holder = findByIdentity(context, kind, identity)
  const other = holder?.id === account.id ? undefined : holder
  if (other && strategy === 'none') fail(409, '该账号已绑定其他用户')
  const user = { ...userOf(account), [kind]: identity }
  if (other && strategy === 'merge') {
    const { since } = userOf(other)
    mergeAccounts(context, account, other)
    // The ledger is as old as the older of the two.
    if (since < user.since) user.since = since
  } else if (other) context.store.removeAll(other.id)

  // Nobody signs in by what the user can't see.
  const shown = new Set(ways.map((way) => `${way}:${user[way]}`))
  for (const id of context.store.ids('identities', account.id)) {
    if (!shown.has(id)) account.remove('identities', id)
  }
  account.put('identities', `${kind}:${identity}`, {})
  account.put('users', user.id, user)
}
