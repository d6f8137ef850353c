import {
  createDividendRecord,
  deleteDividendRecord,
  getDividendAnalysis,
  getDividendBrief,
  getDividendCalendar,
  getDividendExchangeRate,
  getDividendForecast,
  getDividendHistory,
  getDividendRecords,
  getDividendTimeline,
  updateDividendRecord,
} from '../../src/api/dividends'
import {
  changeDividend,
  createDividend,
  dividendRecords,
  removeDividend,
} from '../books/dividends/dividendRecords'
import { dividendBrief } from '../books/dividends/dividends'
import { dividendForecast } from '../books/dividends/forecast'
import {
  dividendAnalysis,
  dividendCalendar,
  dividendHistory,
  dividendTimeline,
} from '../books/dividends/reports'
import { requireHolding } from '../books/holding'
import { serve } from '../http/serve'
import { readDate } from '../input/body'
import { exchangeRate, isCurrency } from '../market/currencies'

export const dividends = [
  serve(getDividendBrief, ({ account }) => dividendBrief(account)),
  serve(getDividendAnalysis, ({ account }) => dividendAnalysis(account)),
  serve(getDividendCalendar, ({ account, ...params }) => dividendCalendar(account, params)),
  serve(getDividendTimeline, ({ account, ...params }) => dividendTimeline(account, params)),
  serve(getDividendForecast, ({ account }) => dividendForecast(account)),
  serve(getDividendHistory, ({ account, system_asset_id }) => dividendHistory(account, system_asset_id)),

  serve(getDividendRecords, ({ account, asset_id }) =>
    dividendRecords(account, requireHolding(account, asset_id)),
  ),
  serve(createDividendRecord, ({ account, body }) => createDividend(account, body)),
  serve(updateDividendRecord, ({ account, record_id, body }) => changeDividend(account, record_id, body)),
  serve(deleteDividendRecord, ({ account, record_id }) => ({
    deleted_tx_count: removeDividend(account, record_id),
  })),
  serve(getDividendExchangeRate, ({ account, currency, ex_date }) => {
    const date = readDate(ex_date, '除息日')
    // A future date has no exchange rate yet, so use today's.
    const day = date < account.today ? date : account.today
    return isCurrency(currency)
      ? { rate: exchangeRate(currency, day), source_text: `按 ${day} 汇率折算` }
      : { rate: null }
  }),
]
