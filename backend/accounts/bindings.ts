import type { MergeStrategy } from '../../src/records/account'
import type { Context } from '../context'
import { fail } from '../input/refusal'
import type { StoredUser } from '../kept/account'
import type { Account } from './account'
import { takeOver } from './takeOver'
import { findByIdentity, userOf, type IdentityKind } from './users'

const ways: IdentityKind[] = ['phone', 'email', 'open_id', 'apple_id']

/** From now on this identity, which its user has proven to be theirs, signs in here; the one before it doesn't. */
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
  const theirs = other && userOf(other)
  if (other && strategy === 'merge') takeOver(context, account, other)
  else if (other) context.store.removeAll(other.id)

  const before = userOf(account)
  const user: StoredUser = {
    ...before,
    ...(theirs && strategy === 'merge' && missing(before, theirs)),
    [kind]: identity,
  }
  // Nobody signs in by what the user can't see: the one before, or what the other account had beside its own.
  const shown = new Set(ways.map((way) => `${way}:${user[way]}`))
  for (const id of context.store.ids('identities', account.id)) {
    if (!shown.has(id)) account.remove('identities', id)
  }
  account.put('identities', `${kind}:${identity}`, {})
  account.put('users', user.id, user)
}

/** What the other account brings along: above all the ways of signing in that only it had. */
function missing(user: StoredUser, theirs: StoredUser): Partial<StoredUser> {
  const found = ways.filter((way) => !user[way]).map((way) => [way, theirs[way]])
  // The ledger is as old as the older of the two.
  const since = user.since < theirs.since ? user.since : theirs.since
  return { ...Object.fromEntries(found), password: user.password ?? theirs.password, since }
}
