import type { Asset, ProfitStatus } from '../../../src/records/assets'
import { toDay } from '../../../src/records/days'
import { round } from '../../../src/records/numbers'
import type { RecurringPlan } from '../../../src/records/plans'
import type { TagDetail } from '../../../src/records/tags'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { StoredPortfolio } from '../../kept/portfolios'
import { findInstrument, type Instrument } from '../../market/instruments'
import { isMoneyMarketFund, moneyMarketYields } from '../../market/prices'
import type { Book } from '../book'
import { mainCurrency, showIn, splitProfit, tellsExchangeParts } from '../display'
import { groupBy } from '../groupBy'
import type { Money } from '../position'
import { planRecord } from '../plans/planRecord'
import { positionBase, rateOf } from '../rates'
import { chosenTags, tagDetails } from '../tags/tags'
import type { Valuation } from '../valuation'

/** What the records of all holdings share, read once for a list. */
export interface RecordSources {
  today: string
  now: number
  currency: string
  tellsExchangeParts: boolean
  portfolios: Map<string, StoredPortfolio>
  plans: Map<string, RecurringPlan[]>
  tags: Map<string, TagDetail>
  holding: Book['holding']
  nameOf: Book['nameOf']
}

export function recordSources(account: Account): RecordSources {
  return {
    today: account.today,
    now: account.clock.now().getTime(),
    currency: mainCurrency(account),
    tellsExchangeParts: tellsExchangeParts(account),
    portfolios: new Map(account.list('portfolios').map((one) => [one.id, one])),
    plans: groupBy(
      account.list('recurring_plans').map((plan) => planRecord(account, plan)),
      (plan) => plan.asset_id,
    ),
    tags: tagDetails(account),
    holding: account.book.holding,
    nameOf: account.book.nameOf,
  }
}

/** After a write cost and profit are on their way for a moment, as they are with the hosted service. */
function inProgress(holding: Holding, now: number): ProfitStatus | undefined {
  const since = now - (holding.changed_at ?? 0)
  if (since < 0 || since >= 6000) return undefined
  return since < 2000 ? 'pending' : 'running'
}

export function assetRecord(holding: Holding, figures: Valuation, sources: RecordSources): Asset {
  const instrument = findInstrument(holding.system_asset_id)
  const portfolio = sources.portfolios.get(holding.portfolio_id)
  const plans = sources.plans.get(holding.id) ?? []
  return {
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
    ...(instrument ? listedFields(instrument) : customFields(holding, figures)),
    ...attributes(holding, instrument),
    ...valueFields(holding, figures, sources),
    ...profitFields(holding, figures, sources, instrument),
    enable_cost_pnl: holding.enable_cost_pnl,
    enable_cumulative_pnl: holding.enable_cumulative_pnl,
    xirr: holding.xirr_enabled ? figures.annualReturn?.() : undefined,
    xirr_enabled: holding.xirr_enabled,
    ...timeFields(figures, sources.today, portfolio?.settings.enable_holding_days ?? false),
    dividend_mode: holding.dividend_mode,
    dividend_auto_record: holding.dividend_auto_record,
    subscription_fee_rate: holding.subscription_fee_rate,
    linked_asset_id: holding.linked_asset_id,
    linked_asset_name: sources.nameOf(sources.holding(holding.linked_asset_id ?? '')) || undefined,
    has_recurring_plan: plans.some(({ status }) => status === 'active' || status === 'paused'),
    recurring_plans: plans,
    tags_detail: chosenTags(sources.tags, holding.tags),
  }
}

function listedFields(instrument: Instrument): Partial<Asset> {
  return {
    code: instrument.code,
    display_name: instrument.displayName,
    system_asset_id: instrument.id,
    type: instrument.type,
    market: instrument.market,
    exchange: instrument.exchange || undefined,
    is_custom: false,
    is_exchange_traded: instrument.exchangeTraded,
    is_dual_form: instrument.dualForm,
    fund_form: instrument.exchangeTraded ? null : 'otc',
    invest_type: instrument.investType,
    is_hk_connect_target: instrument.hkConnect,
    can_be_linked_asset: isMoneyMarketFund(instrument),
  }
}

function customFields(holding: Holding, { position, profitsToldOn }: Valuation): Partial<Asset> {
  return {
    code: '',
    system_asset_id: undefined,
    type: holding.type,
    is_custom: true,
    is_exchange_traded: false,
    can_be_linked_asset: true,
    custom_asset_form: holding.custom_asset_form,
    interest_enabled: holding.interest_enabled,
    annual_rate: holding.annual_rate,
    interest_days_basis: holding.interest_days_basis,
    custom_start_date: holding.custom_start_date || undefined,
    custom_maturity_date: holding.custom_maturity_date || undefined,
    manual_holding_pnl_original: position?.own,
    manual_pnl_updated_at: profitsToldOn || undefined,
  }
}

function attributes(holding: Holding, instrument: Instrument | undefined): Partial<Asset> {
  return {
    custom_asset_category: holding.custom_asset_category || (instrument?.category ?? ''),
    custom_invest_market: holding.custom_invest_market || (instrument?.investMarket ?? ''),
    custom_risk_level: holding.custom_risk_level || (instrument?.riskLevel ?? ''),
    ...(instrument && {
      system_asset_category: instrument.category,
      asset_category_override: holding.custom_asset_category,
      asset_category_can_reset: false,
      system_invest_market: instrument.investMarket,
      invest_market_override: holding.custom_invest_market,
      invest_market_can_reset: false,
      system_risk_level: instrument.riskLevel,
      risk_level_override: holding.custom_risk_level,
      risk_level_can_reset: false,
    }),
  }
}

function valueFields(
  holding: Holding,
  figures: Valuation,
  { today, currency }: RecordSources,
): Partial<Asset> {
  const { quote, rate, value, quantity } = figures
  return {
    quantity,
    price: quote ? round(quote.price * rate, 4) : undefined,
    original_price: quote?.price,
    // A deposit that earns interest is worth what it is worth today.
    price_date: quote?.date ?? (figures.interest ? today : figures.steps.at(-1)?.date),
    amount: value.cny,
    original_amount: value.own,
    display_amount: showIn(currency, value, holding, today),
    display_currency: currency,
    exchange_rate: rate,
  }
}

function profitFields(
  holding: Holding,
  figures: Valuation,
  { today, currency, now, tellsExchangeParts: isSplit }: RecordSources,
  instrument: Instrument | undefined,
): Partial<Asset> {
  const { daily, position, cumulative, cost, unitCost, costBaseline, profitBaseline, rate } = figures
  const settled = (money: Money | undefined) => money && (holding.is_hk_connect ? money.cny : money.own)
  const shown = (money: Money | undefined) => (money ? showIn(currency, money, holding, today) : undefined)
  const moneyMarket = instrument && isMoneyMarketFund(instrument)
  const progress = instrument && !moneyMarket ? inProgress(holding, now) : undefined
  // Interest of a deposit is its profit of the day.
  const interest = figures.interest
  const interestCny = interest && round(interest.today * rate, 2)
  return {
    ...(moneyMarket && yields(instrument, figures.quote!.date)),
    effective_date: figures.dailyDate ?? (interest ? today : undefined),
    holding_pnl: interestCny ?? daily?.cny,
    holding_pnl_original: interest?.today ?? daily?.own,
    holding_pnl_rate: rateOf(settled(daily), settled(figures.dailyOpening)),
    display_holding_pnl: shown(daily),
    position_pnl: settled(position),
    position_pnl_cny: position?.cny,
    position_pnl_rate: rateOf(settled(position), settled(positionBase(figures))),
    position_pnl_display: shown(position),
    position_cost: settled(cost),
    position_currency: holding.is_hk_connect ? 'CNY' : holding.original_currency,
    cost_price: unitCost?.cny,
    original_cost_price: unitCost?.own,
    has_cost: cost !== undefined,
    cost_price_status: progress ?? figures.costStatus,
    cost_price_date: costBaseline?.date ?? figures.steps.at(-1)?.date,
    cost_price_last_anchor_date: costBaseline?.date,
    cost_price_last_anchor_value_original: costBaseline?.own,
    position_anchor_price_date: figures.quantityBaselineDate,
    cumulative_cash_dividend: settled(figures.dividends) ?? 0,
    cumulative_pnl: cumulative?.cny,
    cumulative_pnl_original: cumulative?.own,
    display_cumulative_pnl: shown(cumulative),
    cumulative_pnl_status: progress ?? figures.cumulativeStatus,
    cumulative_pnl_last_anchor_date: profitBaseline?.date,
    cumulative_pnl_last_anchor_value: profitBaseline ? round(profitBaseline.cny, 2) : undefined,
    cumulative_pnl_last_anchor_value_original: profitBaseline?.own,
    ...(isSplit && exchangeParts(holding, figures)),
    has_sell_tx: figures.sold,
    is_oversold: Boolean(instrument) && figures.missing > 0,
    cumulative_interest_original: interest?.total,
    today_interest: interest?.today,
  }
}

function yields(instrument: Instrument, date: string): Partial<Asset> {
  const { per10k, week } = moneyMarketYields(instrument, date)
  return { yield_per_10k: per10k, yield_7d: week }
}

function exchangeParts(holding: Holding, figures: Valuation): Partial<Asset> {
  if (holding.original_currency === 'CNY') return {}
  const parts = (money: Money | undefined) => (money ? splitProfit(money, figures.rate) : undefined)
  const [daily, position, cumulative] = [figures.daily, figures.position, figures.cumulative].map(parts)
  return {
    asset_pnl: daily?.asset,
    fx_pnl: daily?.fx,
    position_asset_pnl: position?.asset,
    position_fx_pnl: position?.fx,
    cumulative_asset_pnl: cumulative?.asset,
    cumulative_fx_pnl: cumulative?.fx,
  }
}

function timeFields(figures: Valuation, today: string, showDays: boolean): Partial<Asset> {
  const { firstDate, clearedDate, cleared } = figures
  const days = (to: string) => (firstDate ? Math.max(0, toDay(to) - toDay(firstDate)) : undefined)
  return {
    first_tx_date: firstDate,
    holding_days: showDays && !cleared ? days(today) : undefined,
    is_cleared: cleared,
    cleared_date: cleared ? clearedDate : undefined,
    cleared_holding_days: cleared && clearedDate ? days(clearedDate) : undefined,
  }
}
