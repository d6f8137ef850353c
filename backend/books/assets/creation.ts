import { dayInChina, shiftDays } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readDate, readNumber, readText, type Body } from '../../input/body'
import { exchangeRate, isCurrency } from '../../market/currencies'
import type { Instrument } from '../../market/instruments'
import { latestQuote } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { newHolding } from '../holding'
import { requirePortfolio } from '../portfolios/portfolioRecord'
import { readPayer } from '../trades/payer'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { saveManualProfits } from './manualProfits'

/** Adds a holding: a listed one with its first purchase or its current state, or a custom one. */
export function createHolding(account: Account, body: Body): Holding {
  const portfolio = requirePortfolio(account, body.portfolio_id)
  const base = {
    ...newHolding,
    id: account.newId(),
    portfolio_id: portfolio.id,
    create_time: account.clock.now().toISOString(),
  }
  if (body.is_custom === true) return createCustom(account, base, body)
  return createListed(account, base, body)
}

type Base = Omit<Holding, 'name'>

function createListed(account: Account, base: Base, body: Body): Holding {
  const instrument =
    account.book.instrument(readText(body.system_asset_id, '资产')) ?? fail(404, '资产目录里没有这项资产')
  const rate = readNumber(body.subscription_fee_rate, '申购费率')
  if (rate !== undefined && (rate < 0 || rate > 100)) fail(422, '请输入 0~100 的费率')
  const chosen: Holding = {
    ...base,
    system_asset_id: instrument.id,
    name: instrument.name,
    alias: readText(body.alias, '名称', 30).trim(),
    description: readText(body.description, '资产描述', 100),
    type: instrument.type,
    original_currency: instrument.currency,
    is_hk_connect: instrument.hkConnect && body.is_hk_connect === true,
    enable_cost_pnl: body.enable_cost_pnl !== false,
    enable_cumulative_pnl: body.enable_cumulative_pnl !== false,
    xirr_enabled: body.xirr_enabled === true,
    subscription_fee_rate: rate ?? null,
  }
  const holding = { ...chosen, linked_asset_id: readPayer(account, chosen, body.linked_asset_id) }
  account.book.saveHolding(holding)
  if (body.add_mode === 'transaction') recordFirstBuy(account, holding, body)
  else saveSnapshot(account, holding, instrument, body)
  return account.book.holding(holding.id)!
}

function recordFirstBuy(account: Account, holding: Holding, body: Body) {
  const date = readDate(body.first_tx_date, '买入日期')
  const price = readNumber(body.first_tx_price, '买入单价') ?? 0
  const quantity = readNumber(body.first_tx_quantity, '买入份额') ?? 0
  const fee = readNumber(body.first_tx_fee, '手续费') ?? 0
  const rate = readNumber(body.first_tx_rate, '汇率') ?? exchangeRate(holding.original_currency, date)
  if (price <= 0) fail(422, '请输入有效的买入单价')
  const paid = price * quantity + fee
  const own = round(paid, 2)
  const draft = readEntry(account, {
    asset_id: holding.id,
    type: 'buy',
    date,
    quantity,
    original_amount: own,
    // For Hong Kong Connect, the app calculates the rate from the CNY paid. Converting the rounded amount would give
    // a slightly different sum.
    amount: round((holding.is_hk_connect ? paid : own) * rate, 2),
    original_fee: fee,
    fee: fee * rate,
    original_price: price,
    price: price * rate,
    exchange_rate: rate,
    fee_detail: body.first_tx_fee_detail,
  })
  recordEntry(account, draft, body)
}

function saveSnapshot(account: Account, holding: Holding, instrument: Instrument, body: Body) {
  const date = body.held_on ? readDate(body.held_on) : account.today
  if (date > account.today) fail(422, '日期不能晚于今天')
  const published = latestQuote(instrument, date)
  const typed = readNumber(body.original_price, '价格')
  if (typed !== undefined && typed < 0) fail(422, '价格不能小于 0')
  const has_typed_price = Boolean(typed) && !body.price_date && typed !== published.price
  const price = has_typed_price ? typed! : published.price
  const amount = readNumber(body.original_amount, '持有金额') ?? 0
  const quantity = readNumber(body.quantity, '持有份额') || round(amount / price, 4)
  if (quantity < 0 || amount < 0) fail(422, '持有份额和金额不能小于 0')
  const cost = readNumber(body.original_cost_price, '成本价')
  if (cost !== undefined && cost < 0) fail(422, '成本价不能小于 0')
  const profit = readNumber(body.cumulative_pnl_original, '累计收益')
  if (!quantity && profit === undefined) return
  const rate = exchangeRate(instrument.currency, date)
  const entry: Entry = {
    ...beginning(account, holding),
    date,
    type: 'calibration',
    quantity,
    original_amount: round(quantity * price, 2),
    amount: round(quantity * price * rate, 2),
    original_price: price,
    has_typed_price,
    price: price * rate,
    exchange_rate: rate,
    original_cost_price: cost ?? null,
    cumulative_pnl_original: profit ?? null,
  }
  recordEntry(account, entry, body)
}

function beginning(account: Account, holding: Holding): Entry {
  return {
    id: account.newId(),
    asset_id: holding.id,
    portfolio_id: holding.portfolio_id,
    date: account.today,
    type: 'initial',
    sub_type: 'initial',
    original_currency: holding.original_currency,
    original_fee: 0,
    fee: 0,
    remark: '',
    create_time: account.clock.now().toISOString(),
  }
}

function createCustom(account: Account, base: Base, body: Body): Holding {
  const currency = body.original_currency || 'CNY'
  if (!isCurrency(currency)) fail(422, '不支持该币种')
  const amount = readNumber(body.original_amount, '持有金额') ?? fail(422, '请输入持有金额')
  if (amount < 0 || amount > 1e9) fail(422, '金额超出合理范围')
  const quantity = readNumber(body.quantity, '持仓份额') ?? 0
  if (quantity < 0) fail(422, '持仓份额不能小于 0')
  const holding: Holding = {
    ...base,
    name: readName(body.name),
    type: readText(body.type, '类型') || null,
    original_currency: currency,
    ...readCustomFields(account, base.id, body),
  }
  account.book.saveHolding(holding)
  const rate = exchangeRate(currency, account.today)
  account.book.saveEntry({
    ...beginning(account, holding),
    quantity,
    original_amount: amount,
    amount: round(amount * rate, 2),
    exchange_rate: rate,
  })
  return holding
}

export function readName(value: unknown): string {
  const name = readText(value, '资产名称')
  if (!name.trim()) fail(422, '请输入资产名称')
  if (name.trim().length > 20) fail(422, '资产名称不能超过20个字符')
  return name
}

/** The fields of a custom asset in the request. Missing ones stay unchanged. */
export function readCustomFields(account: Account, id: string, body: Body): Partial<Holding> {
  const fields: Partial<Holding> = {}
  const texts = {
    description: '资产描述',
    custom_asset_category: '资产大类',
    custom_invest_market: '投资市场',
    custom_risk_level: '风险等级',
    custom_asset_form: '资产类型',
  } as const
  for (const key of Object.keys(texts) as (keyof typeof texts)[]) {
    if (key in body) fields[key] = readText(body[key], texts[key], 100)
  }
  for (const key of ['custom_start_date', 'custom_maturity_date'] as const) {
    if (key in body) fields[key] = body[key] ? readDate(body[key]) : ''
  }
  const { custom_start_date: start, custom_maturity_date: end } = { ...account.book.holding(id), ...fields }
  const areSent = 'custom_start_date' in body || 'custom_maturity_date' in body
  if (areSent && start && end && end < start) fail(422, '到期日期不能早于起息日')
  if ('interest_enabled' in body) fields.interest_enabled = body.interest_enabled === true
  if ('annual_rate' in body) {
    const rate = readNumber(body.annual_rate, '年利率') ?? null
    if (rate !== null && (rate < 0 || rate > 1)) fail(422, '年利率须在 0 到 100% 之间')
    fields.annual_rate = rate
  }
  if ('interest_days_basis' in body) {
    const basis = readNumber(body.interest_days_basis, '计息基数') ?? 360
    if (![360, 365, 366].includes(basis)) fail(422, '计息基数无效')
    fields.interest_days_basis = basis
  }
  if (fields.interest_enabled && (!fields.annual_rate || !fields.custom_start_date)) {
    fail(422, '计息需要起息日和大于 0 的年利率')
  }
  return { ...fields, ...renewal(account, id, fields), ...saveManualProfits(account, id, body) }
}

/**
 * Keeps the interest rate of a deposit's former term when the user renews the deposit by entering a later maturity
 * date. Until the app's first reminder, a week before it matures, a later date counts as a correction instead. An
 * earlier date undoes a renewal.
 */
function renewal(
  { today, book }: Account,
  id: string,
  { custom_maturity_date: end }: Partial<Holding>,
): Partial<Holding> {
  const before = book.holding(id)
  if (!before?.interest_enabled || !before.annual_rate || end === undefined) return {}
  const { custom_maturity_date: until, annual_rate, interest_days_basis, former_terms = [] } = before
  const former = former_terms.filter((term) => !end || term.until < end)
  // On the day on which the deposit was added, the user rather corrects a typing error, unless it has matured.
  const isNew = dayInChina(before.create_time) === today
  const isRenewed = until && until <= shiftDays(today, isNew ? 0 : 7) && (!end || end > until)
  if (isRenewed) former.push({ until, annual_rate, interest_days_basis })
  return { former_terms: former }
}
