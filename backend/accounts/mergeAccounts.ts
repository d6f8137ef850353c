import { bookDueEntries } from '../books/due'
import type { Context } from '../context'
import type { Collections } from '../schema/collections'
import type { Account } from './account'

/** Who the other user was, how and where they signed in, and how they liked things to look. */
const leftBehind = ['users', 'identities', 'tokens', 'answers', 'settings']
/** Arranged by hand: what comes along stands behind it. */
const arranged = ['portfolios', 'goals']

/** What the user saves towards in all; the rest of the settings is taste. */
const goalSettings = ['asset_goal_amount', 'asset_goal_type', 'asset_goal_currency']

/** Brings all that another account holds into this one; after that there is no other account. */
export function mergeAccounts({ store }: Context, account: Account, other: Account): void {
  // What fell due while nobody opened the other one is booked and told like everything before.
  for (const each of [account, other]) bookDueEntries(each)
  const named = joinCashAccounts(account, other)
  // What both were told, such as a welcome, stands there once.
  const told = new Set(account.list('notifications').map(textOf))
  const planned = new Set(account.list('index_plans').map(({ index_code }) => index_code))
  if (!account.setting('asset_goal_amount')) takeGoal(account, other)
  for (const { collection, id, doc } of store.all(other.id)) {
    if (leftBehind.includes(collection) || named.has(id)) continue
    const text = [...named].reduce(
      (found, [theirs, own]) => found.replaceAll(theirs, own),
      JSON.stringify(doc),
    )
    const found = JSON.parse(text) as object
    if (collection === 'notifications') {
      const message = found as Collections['notifications']
      if (!told.has(textOf(message))) addMessage(account, message)
    } else if (collection === 'reminded') joinReminded(account, found as Collections['reminded'])
    else if (collection === 'cash_settings') joinCashSettings(account, found)
    // Operators who answer it reach the user that there is.
    else if (collection === 'feedback')
      store.put(collection, account.id, id, { ...found, user_id: account.id })
    else if (collection === 'index_plans' && planned.has((found as Collections['index_plans']).index_code))
      continue
    else if (arranged.includes(collection))
      store.put(collection, account.id, id, { ...found, sort_order: undefined })
    else if (!store.get(collection, account.id, id)) store.put(collection, account.id, id, found)
  }
  store.removeAll(other.id)
}

/** There is one for each currency: whatever names the other's names this one from now on. */
function joinCashAccounts(account: Account, other: Account): Map<string, string> {
  const named = new Map<string, string>()
  for (const theirs of other.list('cash_accounts')) {
    const own = account.list('cash_accounts').find(({ currency }) => currency === theirs.currency)
    if (!own) continue
    const terms = own.interest_terms ? own : theirs
    account.put('cash_accounts', own.id, { ...terms, id: own.id, enabled: own.enabled || theirs.enabled })
    named.set(theirs.id, own.id)
  }
  return named
}

function joinCashSettings(account: Account, theirs: Collections['cash_settings']) {
  const own = account.get('cash_settings', 'settings')
  const excluded_asset_ids = [...(own?.excluded_asset_ids ?? []), ...(theirs.excluded_asset_ids ?? [])]
  account.put('cash_settings', 'settings', { ...theirs, ...own, excluded_asset_ids })
}

/** Both were reminded until today, and nobody hears of the same thing again. */
function joinReminded(account: Account, theirs: Collections['reminded']) {
  const own = account.get('reminded', 'until')
  account.put('reminded', 'until', { ...theirs, told: [...(own?.told ?? []), ...theirs.told] })
}

function takeGoal(account: Account, other: Account) {
  for (const key of goalSettings) {
    const theirs = other.get('settings', key)
    if (theirs) account.put('settings', key, theirs)
  }
}

const textOf = ({ title, content }: Collections['notifications']) => `${title}\n${content}`

function addMessage(account: Account, message: Collections['notifications']) {
  let id = Number(message.id)
  while (account.get('notifications', String(id))) id += 1
  account.put('notifications', String(id), { ...message, id })
}
