import type { Asset } from '../../../src/api/assets'
import { daysBetween } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { RecurringPlan } from '../../../src/api/plans'
import type { TagDetail } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { findInstrument, type Instrument } from '../../market/instruments'
import { isMoneyMarketFund, moneyMarketYields } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { StoredPortfolio } from '../../schema/portfolios'
import type { Book } from '../book'
import { mainCurrency, showsFxProfit, splitProfit, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { planRecord } from '../plans/planRecord'
import type { Money } from '../position'
import { positionBase, rateOf } from '../rates'
import { chosenTags, tagDetails } from '../tags/tags'
import type { Valuation } from '../valuation'

/** Data that all records share, read once per list. */
export interface RecordSources {
  today: string
  currency: string
  showsExchangeParts: boolean
  portfolios: Map<string, StoredPortfolio>
  plans: Map<string, RecurringPlan[]>
  tags: Map<string, TagDetail>
  holding: Book['holding']
  entries: Book['entries']
  nameOf: Book['nameOf']
}

export function recordSources(account: Account): RecordSources {
  return {
    today: account.today,
    currency: mainCurrency(account),
    showsExchangeParts: showsFxProfit(account),
    portfolios: new Map(account.list('portfolios').map((one) => [one.id, one])),
    plans: groupBy(
      account.list('recurring_plans').map((plan) => planRecord(account, plan)),
      (plan) => plan.asset_id,
    ),
    tags: tagDetails(account),
    holding: account.book.holding,
    entries: account.book.entries,
    nameOf: account.book.nameOf,
  }
}

/**
 * The functions below add their fields to one record. Merging objects would take ten times as long, which matters for
 * lists of hundreds.
 */
export function assetRecord(holding: Holding, figures: Valuation, sources: RecordSources): Asset {
  const instrument = findInstrument(holding.system_asset_id)
  const portfolio = sources.portfolios.get(holding.portfolio_id)
  const plans = sources.plans.get(holding.id) ?? []
  const record: Asset = {
    id: holding.id,
    portfolio_id: holding.portfolio_id,
    portfolio_name: portfolio?.name ?? '',
    name: holding.name,
    alias: holding.alias,
    description: holding.description,
    unit: undefined,
    sort_order: holding.sort_order,
    create_time: holding.create_time,
    last_update: holding.changed_at ? new Date(holding.changed_at).toISOString() : holding.create_time,
    original_currency: holding.original_currency,
    is_hk_connect: holding.is_hk_connect,
    enable_cost_pnl: holding.enable_cost_pnl,
    enable_cumulative_pnl: holding.enable_cumulative_pnl,
    xirr: holding.xirr_enabled ? figures.annualReturn?.() : undefined,
    xirr_enabled: holding.xirr_enabled,
    dividend_mode: holding.dividend_mode,
    dividend_auto_record: holding.dividend_auto_record,
    subscription_fee_rate: holding.subscription_fee_rate,
    linked_asset_id: holding.linked_asset_id,
    linked_asset_name: sources.nameOf(sources.holding(holding.linked_asset_id ?? '')) || undefined,
    has_recurring_plan: plans.some(({ status }) => status === 'active' || status === 'paused'),
    recurring_plans: plans,
    tags_detail: chosenTags(sources.tags, holding.tags),
  }
  if (instrument) addListedFields(record, holding, instrument)
  else addCustomFields(record, holding, figures)
  addValue(record, holding, figures, sources)
  addProfit(record, holding, figures, sources, instrument)
  addDates(record, figures, sources.today, portfolio?.settings.enable_holding_days ?? false)
  return record
}

function addListedFields(record: Asset, holding: Holding, instrument: Instrument): void {
  record.code = instrument.code
  record.display_name = instrument.displayName
  record.system_asset_id = instrument.id
  record.type = instrument.type
  record.market = instrument.market
  record.exchange = instrument.exchange || undefined
  record.is_custom = false
  record.is_exchange_traded = instrument.exchangeTraded
  record.is_dual_form = instrument.dualForm
  record.fund_form = instrument.exchangeTraded ? null : 'otc'
  record.invest_type = instrument.investType
  record.is_hk_connect_target = instrument.hkConnect
  record.can_be_linked_asset = isMoneyMarketFund(instrument)
  record.custom_asset_category = holding.custom_asset_category || instrument.category
  record.custom_invest_market = holding.custom_invest_market || instrument.investMarket
  record.custom_risk_level = holding.custom_risk_level || instrument.riskLevel
  record.system_asset_category = instrument.category
  record.asset_category_override = holding.custom_asset_category
  record.asset_category_can_reset = false
  record.system_invest_market = instrument.investMarket
  record.invest_market_override = holding.custom_invest_market
  record.invest_market_can_reset = false
  record.system_risk_level = instrument.riskLevel
  record.risk_level_override = holding.custom_risk_level
  record.risk_level_can_reset = false
}

function addCustomFields(record: Asset, holding: Holding, { position, manualProfitDate }: Valuation): void {
  record.code = ''
  record.system_asset_id = undefined
  record.type = holding.type
  record.is_custom = true
  record.is_exchange_traded = false
  record.can_be_linked_asset = true
  record.custom_asset_category = holding.custom_asset_category
  record.custom_invest_market = holding.custom_invest_market
  record.custom_risk_level = holding.custom_risk_level
  record.custom_asset_form = holding.custom_asset_form
  record.interest_enabled = holding.interest_enabled
  record.annual_rate = holding.annual_rate
  record.interest_days_basis = holding.interest_days_basis
  record.custom_start_date = holding.custom_start_date || undefined
  record.custom_maturity_date = holding.custom_maturity_date || undefined
  record.manual_holding_pnl_original = position?.own
  record.manual_pnl_updated_at = manualProfitDate || undefined
}

function addValue(
  record: Asset,
  holding: Holding,
  figures: Valuation,
  { today, currency }: RecordSources,
): void {
  const { quote, rate, value, quantity } = figures
  record.quantity = quantity
  record.price = quote ? round(quote.price * rate, 4) : undefined
  record.original_price = quote?.price
  // Interest accrues daily, so the value of a deposit is today's.
  record.price_date = quote?.date ?? (figures.interest ? today : figures.steps.at(-1)?.date)
  record.amount = value.cny
  record.original_amount = value.own
  record.display_amount = toDisplayCurrency(currency, value, holding, today)
  record.display_currency = currency
  record.exchange_rate = rate
}

function addProfit(
  record: Asset,
  holding: Holding,
  figures: Valuation,
  { today, currency, showsExchangeParts: isSplit }: RecordSources,
  instrument: Instrument | undefined,
): void {
  const { daily, position, cumulative, cost, unitCost, costBaseline, profitBaseline, rate } = figures
  const inSettlementCurrency = (money: Money | undefined) =>
    money && (holding.is_hk_connect ? money.cny : money.own)
  const inDisplayCurrency = (money: Money | undefined) =>
    money ? toDisplayCurrency(currency, money, holding, today) : undefined
  // The daily profit of a deposit is its interest.
  const interest = figures.interest
  const interestCny = interest && round(interest.today * rate, 2)
  if (instrument && isMoneyMarketFund(instrument)) addYields(record, instrument, figures.quote!.date)
  record.effective_date = figures.dailyDate ?? (interest ? today : undefined)
  record.holding_pnl = interestCny ?? daily?.cny
  record.holding_pnl_original = interest?.today ?? daily?.own
  record.holding_pnl_rate = rateOf(inSettlementCurrency(daily), inSettlementCurrency(figures.dailyOpening))
  record.display_holding_pnl =
    daily && toDisplayCurrency(currency, daily, holding, figures.dailyDate ?? today)
  record.position_pnl = inSettlementCurrency(position)
  record.position_pnl_cny = position?.cny
  record.position_pnl_rate = rateOf(
    inSettlementCurrency(position),
    inSettlementCurrency(positionBase(figures)),
  )
  record.position_pnl_display = inDisplayCurrency(position)
  record.position_cost = inSettlementCurrency(cost)
  record.position_currency = holding.is_hk_connect ? 'CNY' : holding.original_currency
  record.cost_price = unitCost?.cny
  record.original_cost_price = unitCost?.own
  record.has_cost = cost !== undefined
  record.cost_price_status = figures.costStatus
  // The day that last changed the cost: when the user stated it, or that of a later trade.
  record.cost_price_date = costBaseline?.passed === false ? costBaseline.date : figures.steps.at(-1)?.date
  record.cost_price_last_anchor_date = costBaseline?.date
  record.cost_price_last_anchor_value_original = costBaseline?.own
  record.position_anchor_price_date = figures.quantityBaselineDate
  record.cumulative_cash_dividend = inSettlementCurrency(figures.dividends) ?? 0
  record.cumulative_pnl = cumulative?.cny
  record.cumulative_pnl_original = cumulative?.own
  record.display_cumulative_pnl = inDisplayCurrency(cumulative)
  record.cumulative_pnl_status = figures.cumulativeStatus
  record.cumulative_pnl_last_anchor_date = profitBaseline?.date
  record.cumulative_pnl_last_anchor_value = profitBaseline ? round(profitBaseline.cny, 2) : undefined
  record.cumulative_pnl_last_anchor_value_original = profitBaseline?.own
  if (isSplit && holding.original_currency !== 'CNY') addExchangeParts(record, figures)
  record.has_sell_tx = figures.sold
  record.is_oversold = Boolean(instrument) && figures.missing > 0
  record.cumulative_interest_original = interest?.total
  record.today_interest = interest?.today
}

function addYields(record: Asset, instrument: Instrument, date: string): void {
  const { per10k, week } = moneyMarketYields(instrument, date)
  record.yield_per_10k = per10k
  record.yield_7d = week
}

function addExchangeParts(record: Asset, figures: Valuation): void {
  const parts = (money: Money | undefined, rate: number) => (money ? splitProfit(money, rate) : undefined)
  const daily = parts(figures.daily, figures.dailyRate)
  const position = parts(figures.position, figures.profitRate)
  const cumulative = parts(figures.cumulative, figures.profitRate)
  record.asset_pnl = daily?.asset
  record.fx_pnl = daily?.fx
  record.position_asset_pnl = position?.asset
  record.position_fx_pnl = position?.fx
  record.cumulative_asset_pnl = cumulative?.asset
  record.cumulative_fx_pnl = cumulative?.fx
}

function addDates(record: Asset, figures: Valuation, today: string, showDays: boolean): void {
  const { firstDate, clearedDate, cleared } = figures
  const days = (to: string) => (firstDate ? Math.max(0, daysBetween(firstDate, to)) : undefined)
  record.first_tx_date = firstDate
  record.holding_days = showDays && !cleared ? days(today) : undefined
  record.is_cleared = cleared
  record.cleared_date = cleared ? clearedDate : undefined
  record.cleared_holding_days = cleared && clearedDate ? days(clearedDate) : undefined
}
