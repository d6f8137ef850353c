import type { MergeStrategy } from '../../src/api/account'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import type { Account } from './account'
import { mergeAccounts } from './mergeAccounts'
import { findByIdentity, userOf, type IdentityKind } from './users'

const identityKinds: IdentityKind[] = ['phone', 'email', 'open_id', 'apple_id']

/**
 * Lets the user sign in to this account with an identity, e.g. a new phone number, instead of the former one of the
 * same kind. The user has proven to own the identity. If another account has it, "merge" takes over only that
 * account's ledger, not its password and other identities: they may belong to a former owner of the phone number.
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
    // The merged ledger began when the older one did.
    if (since < user.since) user.since = since
  } else if (other) context.store.removeAll(other.id)

  // Remove identities that the profile doesn't show, e.g. a former phone number: they could still be used to sign in.
  const shown = new Set(identityKinds.map((each) => `${each}:${user[each]}`))
  for (const id of context.store.ids('identities', account.id)) {
    if (!shown.has(id)) account.remove('identities', id)
  }
  account.put('identities', `${kind}:${identity}`, {})
  account.put('users', user.id, user)
}
