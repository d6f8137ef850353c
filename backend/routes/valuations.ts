import {
  addValuationRecord,
  createValuation,
  deleteValuation,
  deleteValuationRecord,
  getValuation,
  getValuations,
  getValuationSummary,
  updateValuation,
} from '../../src/api/valuations'
import {
  addValuation,
  addValue,
  changeValuation,
  removeValuation,
  removeValue,
  valuationList,
  valuationSummary,
  valuedAsset,
} from '../books/valuations/valuations'
import { serve } from '../http/serve'

/** Assets without a market price. */
export const valuations = [
  serve(getValuations, ({ account }) => valuationList(account)),
  serve(getValuationSummary, ({ account }) => valuationSummary(account)),
  serve(getValuation, ({ account, id }) => valuedAsset(account, id)),
  serve(createValuation, ({ account, body }) => addValuation(account, body)),
  serve(updateValuation, ({ account, id, body }) => changeValuation(account, id, body)),
  serve(deleteValuation, ({ account, id }) => removeValuation(account, id)),
  serve(addValuationRecord, ({ account, id, body }) => addValue(account, id, body)),
  serve(deleteValuationRecord, ({ account, id }) => removeValue(account, id)),
]
