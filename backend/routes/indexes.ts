import {
  createIndexPlan,
  deleteIndexPlan,
  getIndexAnalysis,
  getIndexCandidates,
  getIndexOverview,
  getIndexPlan,
  getIndexPlans,
  getSupportedIndexes,
  reorderIndexes,
  resetIndexMembers,
  updateIndexMembers,
  updateIndexPreference,
} from '../../src/api/indexes'
import type { Account } from '../accounts/account'
import { indexAnalysis } from '../books/indexes/analysis'
import {
  addMembers,
  candidatesFor,
  releaseMembers,
  requireIndex,
  resetMembers,
  setMembers,
} from '../books/indexes/members'
import { changeView, indexOverview, orderIndexes } from '../books/indexes/overview'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { indexes as supported } from '../market/indexes'
import { latestLevel } from '../market/indexLevels'

const requirePlan = (account: Account, id: string) =>
  account.get('index_plans', id) ?? fail(404, '指数方案不存在或已删除')

/** The user's holdings by market index, and the average index level of their purchases. */
export const indexes = [
  serve(getIndexOverview, ({ account }) => indexOverview(account)),
  serve(getIndexAnalysis, ({ account, code, range }) => indexAnalysis(account, requireIndex(code), range)),
  serve(updateIndexPreference, ({ account, code, body }) => changeView(account, requireIndex(code), body)),
  serve(updateIndexMembers, ({ account, code, body }) =>
    setMembers(account, requireIndex(code), body.asset_ids),
  ),
  serve(reorderIndexes, ({ account, body }) => orderIndexes(account, body.index_codes)),
  serve(resetIndexMembers, ({ account, code }) => resetMembers(account, requireIndex(code))),

  serve(getSupportedIndexes, ({ account }) => ({
    indexes: supported.map((index) => {
      const { close, date } = latestLevel(index, account.today)
      const { code, name, shortName } = index
      return { code, name, short_name: shortName, current_point: close, as_of_date: date }
    }),
  })),
  serve(getIndexCandidates, ({ account, index_code }) => candidatesFor(account, requireIndex(index_code))),
  serve(getIndexPlans, ({ account }) => account.list('index_plans')),
  serve(createIndexPlan, ({ account, body }) => {
    const { code } = requireIndex(body.index_code)
    if (account.list('index_plans').some(({ index_code }) => index_code === code)) fail(409, '该指数已添加')
    addMembers(account, requireIndex(code), body.asset_ids)
    const id = account.newId()
    account.put('index_plans', id, { id, index_code: code })
    return { id }
  }),
  serve(getIndexPlan, ({ account, id, range }) =>
    indexAnalysis(account, requireIndex(requirePlan(account, id).index_code), range),
  ),
  serve(deleteIndexPlan, ({ account, id }) => {
    releaseMembers(account, requireIndex(requirePlan(account, id).index_code))
    account.remove('index_plans', id)
  }),
]
