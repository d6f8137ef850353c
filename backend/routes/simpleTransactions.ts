import {
  checkSimpleDuplicates,
  createSimpleTransactions,
  deleteSimpleTransaction,
  previewRecurringHistory,
  updateSimpleTransaction,
} from '../../src/api/simpleTransactions'
import { recurringHistory } from '../books/bulk/recurringHistory'
import { changeSimple, findDuplicates, recordBatch, removeSimple } from '../books/bulk/simpleEntries'
import { serve } from '../http/serve'

export const simpleTransactions = [
  serve(createSimpleTransactions, ({ account, body }) => recordBatch(account, body)),
  serve(checkSimpleDuplicates, ({ account, body }) => findDuplicates(account, body)),
  serve(previewRecurringHistory, ({ account, body }) => recurringHistory(account, body)),
  serve(updateSimpleTransaction, ({ account, id, body }) => changeSimple(account, id, body)),
  serve(deleteSimpleTransaction, ({ account, id }) => removeSimple(account, id)),
]
