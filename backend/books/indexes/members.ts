import type { IndexCandidate } from '../../../src/api/indexes'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { findIndex, indexOf, type Index } from '../../market/indexes'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { isBaseline } from '../entryEffects'
import { requireHolding } from '../holding'
import { arrangedHoldings, portfolioNames } from '../portfolios/portfolioRecord'

export const requireIndex = (code: unknown): Index =>
  findIndex(String(code)) ?? fail(404, '该指数不存在或暂不支持')

function trackedBy({ system_asset_id }: Holding): Index | undefined {
  const instrument = findInstrument(system_asset_id)
  return instrument && indexOf(instrument)
}

/** The index to which a holding is assigned. By default, the one that its fund tracks. */
export const indexOfHolding = (holding: Holding): Index | undefined =>
  holding.index_code === undefined ? trackedBy(holding) : findIndex(holding.index_code)

/** In the user's order. */
export const membersOf = (account: Account, index: Index): Holding[] =>
  arrangedHoldings(account).filter((holding) => indexOfHolding(holding) === index)

/** Assigns a holding to an index, or to none. The default is stored as undefined. */
function choose(account: Account, holding: Holding, index: Index | undefined) {
  const index_code = trackedBy(holding) === index ? undefined : (index?.code ?? '')
  account.book.saveHolding({ ...holding, index_code })
}

function readIds(account: Account, ids: unknown): string[] {
  if (!Array.isArray(ids) || !ids.length) fail(422, '至少保留 1 个资产')
  return ids.map((id) => requireHolding(account, id).id)
}

export function setMembers(account: Account, index: Index, ids: unknown): void {
  const memberIds = new Set(readIds(account, ids))
  for (const holding of account.book.holdings()) {
    const isAssigned = indexOfHolding(holding) === index
    if (isAssigned === memberIds.has(holding.id)) continue
    const tracked = trackedBy(holding)
    // A holding that is removed from this index returns to the one that its fund tracks.
    choose(account, holding, !isAssigned ? index : tracked === index ? undefined : tracked)
  }
}

export const addMembers = (account: Account, index: Index, ids: unknown): void =>
  setMembers(account, index, [...readIds(account, ids), ...membersOf(account, index).map(({ id }) => id)])

/** Returns the manually added holdings to the indexes that they track. */
export function releaseMembers(account: Account, index: Index): void {
  for (const holding of account.book.holdings())
    if (holding.index_code === index.code) choose(account, holding, trackedBy(holding))
}

/** Undoes all manual changes, so that exactly the holdings that track the index are assigned to it. */
export function resetMembers(account: Account, index: Index): void {
  releaseMembers(account, index)
  for (const holding of account.book.holdings())
    if (trackedBy(holding) === index && holding.index_code !== undefined) choose(account, holding, index)
}

export function candidatesFor(account: Account, index: Index): IndexCandidate[] {
  const { book, today } = account
  const portfolios = portfolioNames(account)
  return arrangedHoldings(account).map((holding) => {
    const bound = indexOfHolding(holding)
    const entries = book.entries(holding.id).filter(({ date }) => date <= today)
    const isTracking = trackedBy(holding) === index
    return {
      asset_id: holding.id,
      asset_name: book.nameOf(holding),
      code: findInstrument(holding.system_asset_id)?.code ?? '',
      portfolio_name: portfolios.get(holding.portfolio_id) ?? '',
      status: bound === index ? 'included' : isTracking ? 'suggested_not_included' : 'other',
      member_source: bound === index ? (isTracking ? 'system' : 'manual') : '',
      bound_index_code: bound?.code ?? '',
      bound_index_name: bound?.shortName ?? '',
      has_buy: entries.some(({ type }) => type === 'buy'),
      // Baselines and adjustments indicate trades that aren't recorded.
      possibly_incomplete:
        !holding.flows_confirmed_at &&
        entries.some((entry) => isBaseline(entry) || entry.type === 'adjustment'),
    }
  })
}
