import {
  confirmFlows,
  dropCalibrations,
  getFlowAnalysis,
  getProfitConfig,
  getProfitHistory,
  getQuoteHistory,
  getXirrConfig,
  recalculateProfit,
  removeKeptDividend,
  setProfitDisplay,
  setXirr,
} from '../../src/api/assetHistory'
import { confirmRecords, dropBaselines, flowAnalysis } from '../books/assets/breakdown'
import { historyDays, quoteHistory } from '../books/assets/history'
import { profitConfig, xirrConfig } from '../books/assets/profitSettings'
import { requireHolding, touch } from '../books/holding'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'

/** The history of a holding: its days, prices and profit, and the settings of its profit figures. */
export const assetHistory = [
  serve(getProfitHistory, ({ account, id }) => ({
    series: historyDays(account, requireHolding(account, id)),
    backfill_status: 'done',
  })),
  serve(getQuoteHistory, ({ account, id }) => quoteHistory(account, requireHolding(account, id))),

  serve(getProfitConfig, ({ account, id }) => profitConfig(account, requireHolding(account, id))),
  serve(getXirrConfig, ({ account, id }) => xirrConfig(account, requireHolding(account, id))),
  serve(setProfitDisplay, ({ account, id, body }) => {
    const holding = requireHolding(account, id)
    const { cost_recalcable, cum_recalcable } = profitConfig(account, holding)
    const changed = { ...holding }
    if ('enable_cost_pnl' in body) changed.enable_cost_pnl = body.enable_cost_pnl === true
    if ('enable_cumulative_pnl' in body) changed.enable_cumulative_pnl = body.enable_cumulative_pnl === true
    const isRefused =
      (changed.enable_cost_pnl && !holding.enable_cost_pnl && !cost_recalcable) ||
      (changed.enable_cumulative_pnl && !holding.enable_cumulative_pnl && !cum_recalcable)
    if (!isRefused) account.book.saveHolding(changed)
    return { success: !isRefused }
  }),
  serve(setXirr, ({ account, id, body }) => {
    const holding = requireHolding(account, id)
    if (!holding.system_asset_id) fail(400, '自定义资产暂不支持年化收益率')
    account.book.saveHolding({ ...holding, xirr_enabled: body.enabled === true })
  }),
  serve(recalculateProfit, ({ account, id }) => touch(account, id)),
  // This request deletes dividends that were stored as one total, but this backend stores each one as a transaction.
  serve(removeKeptDividend, ({ account, id }) => {
    requireHolding(account, id)
    fail(404, '没有需要删除的累计分红')
  }),

  serve(getFlowAnalysis, ({ account, id }) => flowAnalysis(account, requireHolding(account, id))),
  serve(confirmFlows, ({ account, id, body }) =>
    confirmRecords(account, requireHolding(account, id), body.enable_profit_display === true),
  ),
  serve(dropCalibrations, ({ account, id }) => ({
    dropped_calibration_tx: dropBaselines(account, requireHolding(account, id)),
  })),
]
