import type { Account } from '../accounts/account'
import type { Context } from '../context'

/** What belongs to no user, such as published versions, is kept under a name that no user has. */
export const serviceOf = ({ accountOf }: Pick<Context, 'accountOf'>): Account => accountOf('service')
