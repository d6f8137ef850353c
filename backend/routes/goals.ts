import {
  createGoal,
  deleteGoal,
  getGoal,
  getGoalConflicts,
  getGoals,
  linkGoal,
  sortGoals,
  updateGoal,
} from '../../src/api/goals'
import { goalDetail, goalRecords } from '../books/goals/goalRecord'
import {
  addGoal,
  changeGoal,
  conflictsOf,
  linkMembers,
  orderGoals,
  removeGoal,
  requireGoal,
} from '../books/goals/goals'
import { createdResponse, serve } from '../http/serve'

export const goals = [
  serve(getGoals, ({ account }) => goalRecords(account)),
  serve(createGoal, ({ account, body }) => createdResponse(addGoal(account, body))),
  serve(sortGoals, ({ account, body }) => orderGoals(account, body)),
  serve(getGoalConflicts, ({ account, target_ids, goal_id }) =>
    conflictsOf(account, (target_ids ?? '').split(','), goal_id),
  ),
  serve(getGoal, ({ account, id }) => goalDetail(account, requireGoal(account, id))),
  serve(updateGoal, ({ account, id, body }) => changeGoal(account, id, body)),
  serve(deleteGoal, ({ account, id }) => removeGoal(account, id)),
  serve(linkGoal, ({ account, id, body }) => linkMembers(account, id, body)),
]
