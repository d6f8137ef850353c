import { createHash } from 'node:crypto'
import type { VisionHolding, VisionParseResult } from '../../../src/api/imports'
import { round } from '../../../src/api/numbers'
import { isInYuan } from '../../../src/api/simpleTransactions'
import type { Account } from '../../accounts/account'
import { ApiError } from '../../input/apiError'
import type { Body } from '../../input/body'
import { exchangeRate } from '../../market/currencies'
import type { Instrument } from '../../market/instruments'
import { isMoneyMarketFund, latestQuote, type Quote } from '../../market/prices'
import type { PlacedText } from '../../pictures/placedText'
import { isFarFrom, isProduct, type Figure } from '../../pictures/words'
import type { StoredImport } from '../../schema/imports'
import { provesProfit, readHoldingTexts, type ReadHolding, type RejectReason } from './holdingTexts'
import { beginImport, duplicateStatus } from './importRecords'
import { findNamed } from './namedInstrument'

const refusals: Record<RejectReason, string> = {
  trade_record: '这是交易记录，不能代表当前持仓，请换一张持仓列表截图',
  watchlist: '这是自选或行情列表，没有持有份额和市值，请换一张持仓列表截图',
  total_assets: '这张图只有账户总额，请换一张能看到每项持仓的截图',
  chart: '这是收益走势图，请换一张持仓列表截图',
  not_holdings: '图片里没有找到持仓，请换一张持仓列表截图',
  empty: '图片里的持仓是空的',
}

/** Reads the holdings in pictures, and reports which data is missing for each. */
export function readHoldingPictures(
  account: Account,
  body: Body,
  pictures: PlacedText[][],
  duration_ms: number,
): VisionParseResult {
  const { holdings, reason } = readHoldingTexts(pictures)
  const note = (result: Pick<StoredImport, 'total_count' | 'status'>) => {
    // If the response was lost, the app sends the same pictures again, which replaces the earlier record.
    const digest = createHash('sha256').update(String(body.image_keys)).digest('hex')
    const isSame = (one: StoredImport) => one.digest === digest && one.status !== 'completed'
    const id = account.list('import_records').find(isSame)?.id ?? account.newId()
    const file_name = `截图导入（${pictures.length} 张）`
    return beginImport(account, { id, source: 'vision_screenshot', file_name, digest, ...result })
  }
  if (reason) {
    // Also store a failed import: the user may have left the page and look for it in the history. Delayed, as the
    // writes of a rejected request are rolled back.
    queueMicrotask(() => note({ total_count: 0, status: 'failed' }))
    throw new ApiError(422, refusals[reason], undefined, { 'x-vision-reject': reason })
  }
  const items = holdings.map((read, index) => {
    const item = holdingItem(read, index + 1, account.today)
    const same = account.book
      .holdings()
      .filter(({ system_asset_id: id }) => id && id === item.system_asset_id)
    return { ...item, ...duplicateStatus(same, body.portfolio_id) }
  })
  const { id } = note({ total_count: items.length, status: 'parsing' })
  const countStatus = (status: string) => items.filter(({ match_status }) => match_status === status).length
  return {
    import_record_id: id,
    vision_log_id: id,
    summary: {
      matched: countStatus('matched'),
      unmatched: countStatus('unmatched'),
      incomplete: countStatus('incomplete'),
      attempts: 1,
      used_model: 'local',
      duration_ms,
      degraded_to_free_model: false,
    },
    items,
  }
}

function holdingItem(read: ReadHolding, row_index: number, today: string): VisionHolding {
  const named = findNamed(read)
  const instrument = named === 'ambiguous' ? undefined : named
  const currency = instrument?.currency ?? read.currency ?? 'CNY'
  const facts = Object.fromEntries(
    // Ignore amounts in another currency.
    Object.entries(identifyWorth(read, instrument, today)).filter(
      ([, figure]) => !figure.currency || figure.currency === currency,
    ),
  ) as ReadHolding['facts']
  const figures = checkFigures(inHongKongDollars(facts, instrument, today), instrument, today)
  const row_state = rowState(instrument, figures)
  return {
    row_index,
    name: instrument ? (instrument.displayName ?? instrument.name) : read.name,
    code: read.code ?? null,
    currency,
    ...figures,
    row_state,
    reason: named === 'ambiguous' ? 'name_ambiguous' : 'none',
    ...(instrument && {
      system_asset_id: instrument.id,
      system_asset_name: instrument.displayName ?? instrument.name,
      system_asset_code: instrument.code,
      asset_type: instrument.type,
      is_exchange_traded: instrument.exchangeTraded,
      is_dual_form: instrument.dualForm,
    }),
    match_status: !instrument ? 'unmatched' : row_state === 'ready' ? 'matched' : 'incomplete',
    confidence: row_state === 'ready' ? figures.confidence : 'low',
  }
}

function rowState(instrument: Instrument | undefined, { quantity, amount }: ReturnType<typeof checkFigures>) {
  if (!instrument) return 'need_asset'
  if (!quantity) return 'need_quantity'
  return amount ? 'ready' : 'need_amount'
}

/**
 * An unlabelled amount is the total value if it fits the quantity and the market price, or can't be the price of one
 * unit.
 */
function identifyWorth({ facts, amount }: ReadHolding, instrument: Instrument | undefined, today: string) {
  const price = instrument && latestQuote(instrument, today).price
  if (!amount || !price) return facts
  const isNear = (one: number, other: number) => one < other * 1.5 && other < one * 1.5
  const isWorth = facts.units
    ? isNear(amount.value, facts.units.value * price)
    : isFarFrom(amount.value, price)
  return isWorth ? { ...facts, worth: amount } : facts
}

/**
 * For Hong Kong Connect, brokers show the price in HKD, but often the value and profit in CNY, without a currency sign.
 * Converts these if the picture contains the price. Otherwise, the currency is uncertain, so profits are dropped.
 */
function inHongKongDollars(
  facts: ReadHolding['facts'],
  instrument: Instrument | undefined,
  today: string,
): ReadHolding['facts'] {
  const { units, worth, price, profit, total, ...others } = facts
  if (instrument?.currency !== 'HKD' || !units || !worth || worth.currency) return facts
  const own = units.value * (price?.value ?? latestQuote(instrument, today).price)
  if (!isInYuan(worth.value, own)) return facts
  if (!price) return { ...others, units, worth }
  const rate = worth.value / own
  // Any other rate means that a figure was misread.
  if (Math.abs(rate / exchangeRate('HKD', today) - 1) > 0.03) return facts
  const converted = (figure: Figure | undefined) =>
    figure && { ...figure, value: round(figure.value / rate, 2) }
  return { ...facts, worth: converted(worth), profit: converted(profit), total: converted(total) }
}

const valueOf = (figure: Figure | undefined) => figure?.value ?? null

/** Drops figures that contradict the others. */
function dropContradicting(read: ReadHolding['facts'], price: Figure | undefined, quote: Quote | undefined) {
  const { units, worth } = read
  const unitPrice = read.price?.value ?? (units && worth ? worth.value / units.value : quote?.price)
  // Some platforms show the cost of the whole position instead of one unit.
  const cost = read.cost && unitPrice && read.cost.value > unitPrice * 20 ? undefined : read.cost

  const isWorthProved = units && price && worth && isProduct(units, price, worth)
  const isCostProved = provesProfit({ ...read, cost })
  const isCostRefuted = provesProfit({ ...read, cost }, 0.01) === false
  const isPriceStrange = quote && unitPrice && isFarFrom(unitPrice, quote.price)
  const isSupported = isWorthProved || isCostProved
  const isContradicted = isWorthProved === false || isCostRefuted || isPriceStrange
  return {
    units: isContradicted && !isSupported ? undefined : units,
    cost: isCostRefuted ? undefined : cost,
    profit: isCostRefuted ? undefined : read.profit,
    isProved: isWorthProved ?? isCostProved ?? false,
  }
}

/** The figures of a holding. Only the quantity of a fund may be calculated, and is marked as such. */
function checkFigures(read: ReadHolding['facts'], instrument: Instrument | undefined, today: string) {
  const quote = instrument && latestQuote(instrument, today)
  const isCash = instrument && isMoneyMarketFund(instrument)
  const price = read.price ?? (isCash ? { value: 1, rounding: 0 } : undefined)
  const { units, cost, profit, isProved } = dropContradicting(read, price, quote)
  const product = read.units && price ? round(read.units.value * price.value, 2) : null
  const market_value = read.worth?.value ?? product
  const figures = {
    quantity: valueOf(units),
    market_value,
    amount: market_value,
    cost_price: valueOf(cost),
    nav: valueOf(price),
    nav_date: null,
    holding_pnl: valueOf(profit),
    cumulative_pnl: valueOf(read.total),
    confidence: isProved ? 'high' : 'medium',
  }
  // Fund apps don't show the quantity. It is calculated from the value, and the user is asked to check it.
  const isOffExchangeFund = instrument?.type === 'fund' && !instrument.exchangeTraded
  if (read.units || !market_value || !quote || !isOffExchangeFund) return figures
  const nav = price?.value ?? quote.price
  return {
    ...figures,
    quantity: round(market_value / nav, 2),
    quantity_derived: true,
    derived_nav: nav,
    nav,
    nav_date: price ? null : quote.date,
    confidence: 'medium',
  }
}
