import { readCorrection } from '../../../src/api/corrections'
import { shiftDays } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import { maxDaysAhead, type FeeDetail } from '../../../src/api/trades'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readNumber, readRecords, readText, type Body } from '../../input/body'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { isOpeningBaseline } from '../entryEffects'
import { requireHolding } from '../holding'
import { replayValue } from '../ledger'

const types = ['buy', 'sell', 'dividend', 'adjustment'] as const

/**
 * Validates a transaction in a request, for the preview and for saving. `before` is the existing one, if it is
 * changed.
 */
export function readEntry(account: Account, body: Body, before?: Entry): Entry {
  const holding = requireHolding(account, body.asset_id)
  const type = oneOf(body.type, types, '交易类型')
  const instrument = findInstrument(holding.system_asset_id)
  const date = readDate(body.date)
  const quantity = readNumber(body.quantity, '份额') ?? 0
  const sub_type = type === 'dividend' ? oneOf(body.sub_type, ['cash', 'reinvest'], '分红方式') : null
  const gross_amount = readNumber(body.gross_amount, '分红总额') ?? null
  const entry: Entry = {
    id: '',
    asset_id: holding.id,
    portfolio_id: holding.portfolio_id,
    date,
    type,
    sub_type,
    quantity: instrument ? quantity : 0,
    ...readMoney(holding, instrument ? body : withCorrection(account, holding, body, { date, before }), date),
    // Only cash dividends have a gross amount, and they have no price. An edited dividend may have been the other type.
    gross_amount: sub_type === 'cash' ? gross_amount : null,
    ...(sub_type === 'cash' && { original_price: null, price: null }),
    ...(type === 'dividend' && { dividend_id: readText(body.dividend_id, '分红') || null }),
    fee_detail: readFeeDetail(body.fee_detail),
    settlement_currency: holding.is_hk_connect ? 'CNY' : null,
    remark: readText(body.remark, '备注'),
    create_time: account.clock.now().toISOString(),
  }
  checkEntry(entry, holding, instrument !== undefined, account.today)
  return entry
}

/** A correction states the asset's value on its date. Calculates by how much that differs from the recorded value. */
function withCorrection(
  { book }: Account,
  holding: Holding,
  body: Body,
  { date, before }: { date: string; before?: Entry },
): Body {
  const { total } = readCorrection(body.type === 'adjustment' ? readText(body.remark, '备注') : '')
  if (total === undefined || before?.date === date) return body
  // The opening baseline counts, whatever its date is.
  const others = book
    .entries(holding.id)
    .filter((entry) => entry.id !== before?.id && (entry.date <= date || isOpeningBaseline(entry)))
  return { ...body, original_amount: round(total - replayValue(others).value, 2), amount: undefined }
}

function readFeeDetail(value: unknown): FeeDetail | null {
  if (value === null || value === undefined) return null
  const [detail] = readRecords([value], '费用明细')
  for (const { amount } of readRecords(detail!.items, '费用明细')) readNumber(amount, '费用')
  return value as FeeDetail
}

/** The amounts in both currencies. A missing one is calculated by the exchange rate. */
function readMoney(holding: Holding, body: Body, date: string) {
  const foreign = holding.original_currency !== 'CNY'
  const sent = readNumber(body.exchange_rate, '汇率')
  if (sent !== undefined && sent < 0) fail(422, '汇率无效')
  if (foreign && sent === 1 && !holding.is_hk_connect) fail(422, '汇率还没有取到，请稍后再试')
  const rate = foreign ? sent || exchangeRate(holding.original_currency, date) : 1
  const readPair = (own: unknown, cny: unknown, name: string) => {
    const inOwn = readNumber(own, name)
    const inCny = readNumber(cny, name)
    const ownAmount = inOwn ?? (inCny === undefined ? 0 : inCny / rate)
    if (!foreign) return { own: ownAmount, cny: ownAmount }
    return {
      own: ownAmount,
      cny: holding.is_hk_connect ? (inCny ?? ownAmount * rate) : inCny || ownAmount * rate,
    }
  }
  const amount = readPair(body.original_amount, body.amount, '金额')
  const fee = readPair(body.original_fee, body.fee, '手续费')
  const price = readPair(body.original_price, body.price, '价格')
  if (fee.own < 0 || fee.cny < 0) fail(422, '手续费不能小于 0')
  return {
    original_amount: amount.own,
    amount: amount.cny,
    original_fee: fee.own,
    fee: fee.cny,
    original_price: price.own > 0 ? price.own : null,
    price: price.own > 0 ? price.cny : null,
    original_currency: holding.original_currency,
    exchange_rate: rate,
  }
}

function checkEntry(entry: Entry, holding: Holding, listed: boolean, today: string) {
  const { type, sub_type, date } = entry
  const quantity = entry.quantity ?? 0
  const amount = entry.original_amount ?? 0
  const fee = entry.original_fee ?? 0
  if (listed && date > today) fail(422, '日期不能晚于今天，净值公布前可以提前录入')
  // A correction states the current value, so it can't be in the future.
  if (type === 'adjustment' && date > today) fail(422, '日期不能晚于今天')
  if (date > shiftDays(today, maxDaysAhead)) fail(422, '日期不能晚于十年后')
  if (type === 'adjustment') return
  if (amount < 0 || (entry.amount ?? 0) < 0) fail(422, '金额不能小于 0')
  if (!listed) {
    if (type === 'dividend') fail(422, '自定义资产不支持记录分红')
    if (amount <= 0) fail(422, '金额须大于 0')
    if (fee > amount) fail(422, '手续费不能大于金额')
    return
  }
  const cash = type === 'dividend' && sub_type === 'cash'
  if (!cash && quantity <= 0) fail(422, '份额须大于 0')
  if (cash && amount <= 0) fail(422, '分红金额须大于 0')
  if (type === 'buy' && amount <= 0) fail(422, '买入金额须大于 0')
  if (type === 'sell' && amount <= 0) fail(422, '卖出金额须大于 0')
  if (type === 'buy' && fee > amount) fail(422, '手续费不能大于买入金额')
  if (holding.is_hk_connect && amount > 0 && !entry.amount) fail(422, '请填写人民币成交金额')
}
