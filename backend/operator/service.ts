import type { Account } from '../accounts/account'
import type { Context } from '../context'

/** The account for data that belongs to no user, e.g. published versions. No user has this id. */
export const serviceOf = ({ accountOf }: Pick<Context, 'accountOf'>): Account => accountOf('service')
