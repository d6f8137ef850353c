import { oldestFirst, shiftDays, toDate, toDay } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { TagType } from '../../src/api/tags'
import type { Account } from '../accounts/account'
import { createHolding } from '../books/assets/creation'
import { defaultDisplay } from '../books/display'
import { bookDueEntries } from '../books/dueEntries'
import { isBaseline } from '../books/entryEffects'
import { remindAfter } from '../books/messages/reminders'
import { readEntry } from '../books/trades/readEntry'
import { recordEntry } from '../books/trades/recording'
import type { Body } from '../input/body'
import { tradingDayUpTo } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument, type Instrument } from '../market/instruments'
import { dividendsBetween, isMoneyMarketFund, latestQuote, priceOn } from '../market/prices'
import type { Holding } from '../schema/assets'
import type { StoredPortfolio } from '../schema/portfolios'
import { addBelongings } from './belongings'
import {
  monthsBefore,
  operatorPortfolio,
  portfolios,
  type RegularPurchase,
  type SampleValuation,
  type PortfolioPlan,
} from './household'

/**
 * Creates the sample data: five years of purchases and dividends at the prices of the sample market, as if a user had
 * entered them.
 */
export function fillSampleHousehold(account: Account): void {
  account.transaction(() => {
    const household = fillPortfolios(account, portfolios)
    addBelongings(account)
    household.backdateEntries()
    saveMessages(account)
  })
}

/** Creates some holdings for the operators' sample account, as only operators see estimated quotes. */
export const fillOperatorPortfolio = (account: Account) =>
  account.transaction(() => fillPortfolios(account, [operatorPortfolio]).backdateEntries())

function fillPortfolios(account: Account, plans: PortfolioPlan[]) {
  // No reminders are sent while the data is being created.
  remindAfter(account, account.today)
  const household = openHousehold(account)
  const tags = saveTags(account)
  for (const plan of plans) {
    const portfolio = savePortfolio(account, plan, tags)
    for (const purchase of plan.listed) household.buyRegularly(portfolio, purchase)
    for (const asset of plan.standing ?? []) createHolding(account, { ...asset, portfolio_id: portfolio.id })
    for (const asset of plan.custom ?? []) household.addCustomAsset(portfolio, asset)
  }
  return household
}

/** Creates the notifications of the last month. Important ones are marked as read. */
function saveMessages(account: Account) {
  remindAfter(account, shiftDays(account.today, -30))
  bookDueEntries(account)
  for (const message of account.list('notifications')) {
    if (message.type === 'important' && message.action_type === 'open_page')
      account.put('notifications', String(message.id), { ...message, is_read: true })
  }
}

function savePortfolio(account: Account, plan: PortfolioPlan, tags: TagType[]): StoredPortfolio {
  const purpose = tags.find(({ name }) => name === '用途')!
  const value = purpose.values.find((one) => one.value === plan.tag)!
  const portfolio: StoredPortfolio = {
    id: account.newId(),
    name: plan.name,
    description: plan.description,
    color: plan.color,
    avatar_icon: plan.avatar_icon ?? null,
    avatar_text: plan.avatar_text ?? null,
    goal_amount: plan.goal?.[0] ?? null,
    goal_currency: plan.goal?.[1] ?? 'CNY',
    create_time: `${monthsBefore(account.today, 60)}T02:00:00.000Z`,
    tags: [{ tagTypeId: purpose.id, tagValueId: value.id }],
    xirr_enabled: true,
    settings: { ...defaultDisplay, enable_holding_days: true },
  }
  account.put('portfolios', portfolio.id, portfolio)
  return portfolio
}

function openHousehold(account: Account) {
  const { book, today } = account
  const firstPurchases = new Map<string, string>()

  const record = (holding: Holding, body: Body) =>
    recordEntry(account, readEntry(account, { asset_id: holding.id, ...body }), {})

  function tradingDay(instrument: Instrument, monthsAgo: number): string {
    const day = tradingDayUpTo(instrument.market, toDay(monthsBefore(today, monthsAgo)))
    return toDate(Math.min(day, toDay(latestQuote(instrument, today).date)))
  }

  /** Price, fee and quantity of an order. Shares are bought in lots, funds by amount. */
  function order(instrument: Instrument, date: string, amount: number) {
    const price = priceOn(instrument, date)
    if (!instrument.exchangeTraded) {
      const fee = isMoneyMarketFund(instrument) ? 0 : round(amount * 0.0012, 2)
      return { price, fee, quantity: round((amount - fee) / price, 2) }
    }
    const lot =
      instrument.market === 'us' || instrument.type === 'gold' ? 1 : instrument.type === 'bond_cb' ? 10 : 100
    return { price, fee: 5, quantity: Math.max(lot, Math.round(amount / price / lot) * lot) }
  }

  const money = (own: number, fee: number, rate: number) => ({
    original_amount: own,
    amount: round(own * rate, 2),
    original_fee: fee,
    fee: round(fee * rate, 2),
    exchange_rate: rate,
  })

  function buyRegularly(portfolio: StoredPortfolio, purchase: RegularPurchase) {
    const instrument = findInstrument(purchase.id)!
    const rateOn = (date: string) => exchangeRate(instrument.currency, date)
    const first = tradingDay(instrument, purchase.from)
    const opening = order(instrument, first, purchase.amount)
    const holding = createHolding(account, {
      portfolio_id: portfolio.id,
      system_asset_id: instrument.id,
      alias: purchase.alias,
      add_mode: 'transaction',
      first_tx_date: first,
      first_tx_price: opening.price,
      first_tx_quantity: opening.quantity,
      first_tx_fee: opening.fee,
      first_tx_rate: rateOn(first),
      is_hk_connect: purchase.connect,
      xirr_enabled: true,
    })
    firstPurchases.set(holding.id, first)

    function buy(date: string) {
      const { price, fee, quantity } = order(instrument, date, purchase.amount)
      const own = round(price * quantity + fee, 2)
      record(holding, {
        type: 'buy',
        date,
        quantity,
        original_price: price,
        ...money(own, fee, rateOn(date)),
      })
    }

    function sell(date: string, part: number) {
      const held = book.valuation(book.holding(holding.id)!).quantity
      const quantity = part === 1 ? held : Math.round((held * part) / 100) * 100
      const price = priceOn(instrument, date)
      const own = round(price * quantity, 2)
      record(holding, { type: 'sell', date, quantity, original_price: price, ...money(own, 5, rateOn(date)) })
    }

    function collect(date: string, perUnit: number) {
      const held = book.valuation(book.holding(holding.id)!).quantity
      if (held <= 0) return
      const own = round(held * perUnit, 2)
      const price = priceOn(instrument, date)
      record(holding, {
        type: 'dividend',
        sub_type: purchase.reinvest ? 'reinvest' : 'cash',
        date,
        quantity: purchase.reinvest ? round(own / price, 2) : 0,
        original_price: purchase.reinvest ? price : null,
        ...money(own, 0, rateOn(date)),
      })
    }

    const { from, to = 0, every = 1, sales = [], missed, corrected } = purchase
    const events: { date: string; act: (date: string) => void }[] = []
    const paid = dividendsBetween(instrument, shiftDays(first, 1), today).filter(
      ({ payDate }) => payDate <= today,
    )
    // Dividends come first on their day, as they are paid on the units held before.
    for (const { exDate, perUnit } of missed ? paid.slice(0, -1) : paid)
      events.push({ date: exDate, act: (date) => collect(date, perUnit) })
    for (let month = from - every; month >= to; month -= every)
      events.push({ date: tradingDay(instrument, month), act: buy })
    for (const [month, part] of sales)
      events.push({ date: tradingDay(instrument, month), act: (date) => sell(date, part) })
    events.sort(oldestFirst(({ date }) => date))
    for (const { date, act } of events) act(date)
    if (corrected)
      record(holding, { type: 'adjustment', date: tradingDay(instrument, 1), quantity: corrected })
  }

  function addCustomAsset(portfolio: StoredPortfolio, { monthsAgo, monthly, ...asset }: SampleValuation) {
    const start = monthsBefore(today, monthsAgo)
    const holding = createHolding(account, {
      ...asset,
      portfolio_id: portfolio.id,
      is_custom: true,
      custom_start_date: asset.interest_enabled ? start : '',
      custom_maturity_date: asset.interest_enabled
        ? monthsBefore(today, monthsAgo - (monthsAgo > 12 ? 36 : 12))
        : '',
    })
    firstPurchases.set(holding.id, start)
    const months = monthly ? monthsAgo : 0
    for (let month = months - 1; month >= 0; month--) {
      const date = monthsBefore(today, month)
      if (date <= today) record(holding, { type: 'buy', date, ...money(monthly!, 0, 1) })
    }
  }

  /** Dates holdings and baselines back to the first purchase, so that the app doesn't treat them as new. */
  function backdateEntries() {
    for (const holding of book.holdings()) {
      const start = firstPurchases.get(holding.id) ?? today
      book.saveHolding({ ...holding, create_time: `${start}T02:00:00.000Z`, changed_at: undefined })
      for (const entry of book.entries(holding.id)) {
        if (isBaseline(entry)) book.saveEntry({ ...entry, date: start })
      }
    }
  }

  return { buyRegularly, addCustomAsset, backdateEntries }
}

function saveTags(account: Account): TagType[] {
  const addTagType = (name: string, color: string, scope: string[], values: string[], order: number) => {
    const type: TagType = {
      id: account.newId(),
      name,
      color,
      scope,
      order,
      is_system: false,
      is_enabled: true,
      usage: 'analysis',
      create_time: account.clock.now().toISOString(),
      values: values.map((value, index) => ({ id: account.newId(), value, color: null, order: index })),
    }
    account.put('tag_types', type.id, type)
    return type
  }
  return [
    addTagType('用途', '#1A6DFF', ['portfolio', 'asset'], ['核心', '卫星', '备用'], 0),
    addTagType('持有期限', '#0CA678', ['asset'], ['一年以内', '一到五年', '五年以上，等孩子上大学再用'], 1),
  ]
}
