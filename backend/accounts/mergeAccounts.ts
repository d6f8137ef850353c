import type { TagType } from '../../src/api/tags'
import { cashSettings } from '../books/cash/cash'
import { jointTerms } from '../books/cash/cashInterest'
import { bookDueEntries } from '../books/dueEntries'
import { usualFunding } from '../books/trades/usualFunding'
import type { Context } from '../context'
import type { Collections } from '../schema/collections'
import type { Account } from './account'

/**
 * Collections that aren't moved: the other user's profile, identities, sessions and stored responses. Settings are merged
 * separately.
 */
const leftBehind = ['users', 'identities', 'tokens', 'answers', 'settings', 'cash_settings']
/** Files and pictures, which contain no ids. */
const fileContents = ['policy_file_contents', 'export_contents', 'uploads']
/** Collections that users sort: merged documents are added at the end. */
const arranged = ['portfolios', 'goals']

/** The settings of the user's savings goal. */
const goalSettings = ['asset_goal_amount', 'asset_goal_type', 'asset_goal_currency']

/** Moves the ledger, notifications and feedback of another account into this one, and deletes the other account. */
export function mergeAccounts({ store }: Context, account: Account, other: Account): void {
  // First book the due entries of both accounts, e.g. of plans, and send their notifications.
  for (const each of [account, other]) bookDueEntries(each)
  const paidBefore = new Set([account, other].flatMap(paidFromCash))
  // Maps the id of each merged document to that of the remaining one.
  const ownIds = new Map([
    ...mergeCashAccounts(account, other),
    ...mergeOwnFunds(account, other),
    ...mergeTags(account, other),
    // Feedback and visits contain their user's id.
    [other.id, account.id],
  ])
  // Skip notifications that both accounts have, e.g. the welcome.
  const known = new Set(account.list('notifications').map(contentOf))
  const planned = new Set(account.list('index_plans').map(({ index_code }) => index_code))
  mergeSettings(account, other)
  mergeCashSettings(account, other)
  for (const collection of fileContents) store.move(collection, other.id, account.id)
  const otherIds = new RegExp([...ownIds.keys()].join('|'), 'g')
  for (const { collection, id, doc } of store.all(other.id)) {
    if (leftBehind.includes(collection) || ownIds.has(id)) continue
    const text = JSON.stringify(doc).replace(otherIds, (otherId) => ownIds.get(otherId)!)
    const copied = JSON.parse(text) as object
    if (collection === 'notifications') {
      const message = copied as Collections['notifications']
      if (!known.has(contentOf(message))) addMessage(account, message)
    } else if (collection === 'reminded') mergeReminded(account, copied as Collections['reminded'])
    else if (collection === 'index_plans' && planned.has((copied as Collections['index_plans']).index_code))
      continue
    else if (arranged.includes(collection))
      store.put(collection, account.id, id, { ...copied, sort_order: undefined })
    else if (!store.get(collection, account.id, id)) store.put(collection, account.id, id, copied)
  }
  store.removeAll(other.id)
  // Holdings that would now be paid in another way than before get their own setting.
  const paidNow = new Set(paidFromCash(account))
  for (const holding of account.book.holdings()) {
    const isPaid = paidBefore.has(holding.id)
    if (isPaid !== paidNow.has(holding.id))
      account.book.saveHolding({ ...holding, cash_link_mode: isPaid ? 'cash' : 'none' })
  }
}

/** The ids of the holdings whose plans and dividends use a cash account. */
const paidFromCash = (account: Account) =>
  account.book
    .holdings()
    .filter((holding) => usualFunding(account, holding, null).cash_account_id)
    .map(({ id }) => id)

/**
 * Merges cash accounts of the same currency. Maps the id of each removed account to that of the remaining one, to
 * update other documents.
 */
function mergeCashAccounts(account: Account, other: Account): Map<string, string> {
  const ownIds = new Map<string, string>()
  for (const otherCash of other.list('cash_accounts')) {
    const ownCash = account.list('cash_accounts').find(({ currency }) => currency === otherCash.currency)
    if (!ownCash) continue
    // The account whose interest rate applies from now on.
    const leading = ownCash.interest_enabled || !otherCash.interest_terms ? ownCash : otherCash
    const interest_terms = leading.interest_terms && [
      ...jointTerms([account, other], ownCash.currency),
      { ...leading.interest_terms.at(-1)!, since: account.today },
    ]
    account.put('cash_accounts', ownCash.id, {
      ...leading,
      id: ownCash.id,
      enabled: ownCash.enabled || otherCash.enabled,
      interest_terms,
    })
    ownIds.set(otherCash.id, ownCash.id)
  }
  return ownIds
}

/**
 * Merges funds that both users have imported: the next import updates the price of only one fund with the same code.
 * Returns ids like `mergeCashAccounts`.
 */
function mergeOwnFunds(account: Account, other: Account): Map<string, string> {
  const ownIds = new Map<string, string>()
  for (const { id, code, currency, knownPrices } of other.list('own_funds')) {
    const ownFund = account.list('own_funds').find((fund) => fund.code === code && fund.currency === currency)
    if (!ownFund) continue
    const pricesByDate = new Map([...knownPrices, ...ownFund.knownPrices].map((price) => [price.date, price]))
    account.put('own_funds', ownFund.id, { ...ownFund, knownPrices: [...pricesByDate.values()] })
    ownIds.set(id, ownFund.id)
  }
  return ownIds
}

/** Merges types of tags with the same name and scope, and equal tags in them. Returns ids like `mergeCashAccounts`. */
function mergeTags(account: Account, other: Account): Map<string, string> {
  const ownIds = new Map<string, string>()
  const keyOf = ({ name, scope }: TagType) => [name, ...[scope ?? []].flat().sort()].join()
  for (const otherType of other.list('tag_types')) {
    const ownType = account.list('tag_types').find((type) => keyOf(type) === keyOf(otherType))
    if (!ownType) continue
    ownIds.set(otherType.id, ownType.id)
    const values = [...ownType.values]
    for (const tag of otherType.values) {
      const ownTag = ownType.values.find(({ value }) => value === tag.value)
      if (ownTag) ownIds.set(tag.id, ownTag.id)
      else values.push({ ...tag, order: values.length })
    }
    account.put('tag_types', ownType.id, { ...ownType, values })
  }
  return ownIds
}

function mergeCashSettings(account: Account, other: Account) {
  // An account with cash keeps its settings, also those that the user hasn't changed.
  const ownSettings = account.count('cash_accounts')
    ? cashSettings(account)
    : account.get('cash_settings', 'settings')
  const excluded = [account, other].flatMap((each) => cashSettings(each).excluded_asset_ids)
  const settings = { ...cashSettings(other), ...ownSettings, excluded_asset_ids: excluded }
  account.put('cash_settings', 'settings', settings)
}

/** Joins the lists of the reminders that each account has sent today, so that none is sent again. */
function mergeReminded(account: Account, otherReminded: Collections['reminded']) {
  const ownReminded = account.get('reminded', 'until')
  account.put('reminded', 'until', {
    ...otherReminded,
    told: [...(ownReminded?.told ?? []), ...otherReminded.told],
  })
}

/**
 * An account without portfolios takes over the settings that it doesn't have yet: the user may have just opened it by
 * signing in another way. Any other account only takes over a savings goal.
 */
function mergeSettings(account: Account, other: Account) {
  const isNew = !account.count('portfolios')
  const hasGoal = Boolean(account.setting('asset_goal_amount'))
  for (const setting of other.list('settings')) {
    const { key } = setting
    const isMissing = goalSettings.includes(key) ? !hasGoal : isNew && !account.get('settings', key)
    if (isMissing) account.put('settings', key, setting)
  }
}

/** Equal for notifications with the same text about the same object. */
const contentOf = ({ title, content, action_data }: Collections['notifications']) =>
  JSON.stringify([title, content, action_data])

function addMessage(account: Account, message: Collections['notifications']) {
  let id = Number(message.id)
  while (account.get('notifications', String(id))) id += 1
  account.put('notifications', String(id), { ...message, id })
}
