import type { TradeParseItem, TradeParseResult } from '../../../src/api/imports'
import { isInYuan } from '../../../src/api/simpleTransactions'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import type { Body } from '../../input/body'
import { findInstrument, type Instrument } from '../../market/instruments'
import { priceOn } from '../../market/prices'
import type { PlacedText } from '../../pictures/placedText'
import { isFarFrom } from '../../pictures/words'
import { requireHolding } from '../holding'
import { findNamed, mayHaveName, instrumentsWithCode } from '../imports/namedInstrument'
import { importHints } from './importHints'
import { readTradeTexts, nameBeside, type ReadTradeRow } from './tradeTexts'

/** Whether a row belongs to this asset ("own") or possibly does ("unsure"). Otherwise, the name of its asset. */
function ownerOf({ texts }: ReadTradeRow, target: Instrument): 'own' | 'unsure' | { name: string } {
  const codes = texts.flatMap((text) => text.match(/(?<!\d)\d{5,6}(?!\d)|\b[A-Z]{2,5}\b/g) ?? [])
  if (codes.includes(target.code)) return 'own'
  const coded = codes.flatMap(instrumentsWithCode)[0]
  if (coded) return { name: coded.name }
  const names = texts.map(nameBeside)
  const named = names.map((name) => findNamed({ name }))
  if (named.includes(target)) return 'own'
  const other = named.find((one) => one && one !== 'ambiguous')
  if (other && other !== 'ambiguous') return { name: other.name }
  if (names.some((name) => mayHaveName(target, name))) return 'unsure'
  const ambiguousName = names.find((_, index) => named[index] === 'ambiguous')
  return ambiguousName ? { name: ambiguousName } : 'unsure'
}

function tradeItem(
  row: ReadTradeRow,
  target: Instrument,
  row_index: number,
  isSure: boolean,
): TradeParseItem {
  const { price, amount, fee } = row.figures
  const hasFractions = !target.exchangeTraded || target.market === 'us' || target.type === 'gold'
  const written = row.figures.quantity?.value ?? null
  // A fraction of a share is a price and a quantity that touch and were read as one number, e.g. "9.8602000".
  const quantity = hasFractions || Number.isInteger(written) ? written : null
  const isStrange = price && !amount && row.date && isFarFrom(price.value, priceOn(target, row.date))
  const isWhole = row.state === 'done' && row.direction && (amount || quantity)
  return {
    row_index,
    raw_date: row.date,
    trade_date: row.date,
    trade_time: row.time,
    raw_direction: row.raw_direction,
    direction: row.direction,
    ...(row.direction === 'dividend' && { sub_type: row.isReinvested ? 'reinvest' : 'cash' }),
    price: price?.value ?? null,
    quantity,
    amount: amount?.value ?? null,
    fee: fee?.value ?? null,
    state: row.isRefuted || isStrange ? 'invalid' : isWhole ? 'ready' : 'need_manual',
    ...(!isSure && { asset_match_warning: '未能确认属于当前资产' }),
  }
}

/** If the amount is in CNY and the price in HKD, a mismatch between them is no sign of a misread number. */
function acceptCnyAmount(row: ReadTradeRow): ReadTradeRow {
  const { price, quantity, amount } = row.figures
  const isSettled = price && quantity && amount && isInYuan(amount.value, price.value * quantity.value)
  return isSettled ? { ...row, isRefuted: false } : row
}

const facts = ['trade_date', 'direction', 'sub_type', 'amount', 'price', 'quantity', 'fee'] as const
const presentFacts = (item: TradeParseItem) => facts.filter((fact) => item[fact])

/** A row of a picture, with the data that distinguishes it from others on the same day. */
interface ListedItem {
  item: TradeParseItem
  picture: number
  /** All digits in the row apart from the figures, e.g. its time. */
  digits: string
  /** The first and the last row of a picture may be cut off. */
  isAtEdge: boolean
}

/** Screenshots of a long list overlap, so two pictures may contain the same row, possibly cut off in one of them. */
function isSameRow(one: ListedItem, other: ListedItem): boolean {
  if (!one.digits.includes(other.digits) && !other.digits.includes(one.digits)) return false
  const [some, all] = [presentFacts(one.item), presentFacts(other.item)].sort(
    (a, b) => a.length - b.length,
  ) as [(typeof facts)[number][], (typeof facts)[number][]]
  const isCut = some.length < all.length && (one.isAtEdge || other.isAtEdge)
  return (isCut || some.length === all.length) && some.every((fact) => one.item[fact] === other.item[fact])
}

/**
 * Whether a row is a separate trade, although an earlier one is equal: orders are often executed in equal parts at
 * different times. Times are only compared within one picture, as another one may be read differently.
 */
function isSeparate({ item, picture, digits }: ListedItem, earlier: ListedItem[]): boolean {
  const equal = earlier.filter((one) => facts.every((fact) => one.item[fact] === item[fact]))
  const isOther = (one: ListedItem) =>
    one.picture === picture && one.digits !== digits && one.digits.length === digits.length
  return equal.length > 0 && equal.every(isOther)
}

/** Reads the trades of one holding from the texts in pictures. */
export function readTradePictures(account: Account, body: Body, pictures: PlacedText[][]): TradeParseResult {
  const holding = requireHolding(account, body.asset_id)
  const target = findInstrument(holding.system_asset_id) ?? fail(422, '自定义资产不支持截图导入')
  const ignored = new Map<string, number>()
  const listed: ListedItem[] = []
  let rows_seen = 0
  for (const [picture, texts] of pictures.entries()) {
    // On a page about only this asset, the rows lack its name, but the top contains it.
    const isNamed = texts.some(
      ({ text }) => text.includes(target.code) || findNamed({ name: text }) === target,
    )
    // Overlapping screenshots repeat rows, so compare rows with earlier pictures. Equal rows within one picture are
    // separate trades.
    const earlier = [...listed]
    const read = readTradeTexts(texts, account.today)
    const rows = holding.is_hk_connect ? read.map(acceptCnyAmount) : read
    for (const [index, row] of rows.entries()) {
      const owner = row.state === 'void' ? { name: '撤单或失败的委托' } : ownerOf(row, target)
      // Incomplete rows are kept only if they contain the asset's name, so that the user can complete them.
      const hasData = row.date && Object.keys(row.figures).length > 0
      if (!hasData && owner !== 'own') continue
      rows_seen++
      if (typeof owner === 'object') {
        ignored.set(owner.name, (ignored.get(owner.name) ?? 0) + 1)
        continue
      }
      const item = tradeItem(row, target, listed.length + 1, owner === 'own' || isNamed)
      const digits = row.texts.join('').replace(/\D/g, '')
      const listedItem = { item, picture, digits, isAtEdge: index === 0 || index === rows.length - 1 }
      const sameIndex = earlier.findIndex((one) => isSameRow(one, listedItem))
      if (sameIndex < 0) {
        listed.push(listedItem)
        continue
      }
      const [same] = earlier.splice(sameIndex, 1)
      // Use the picture with more data, but keep the first one's decision on whether the trade belongs to this asset.
      const { row_index, asset_match_warning } = same!.item
      if (presentFacts(item).length > presentFacts(same!.item).length)
        same!.item = { ...item, row_index, asset_match_warning }
    }
  }
  if (!rows_seen) fail(422, '这张图里没有找到交易记录，请换一张交易列表的截图')
  const trades = listed.map((row, index) => ({
    holding,
    trade: row.item,
    isSeparate: isSeparate(row, listed.slice(0, index)),
  }))
  const hints = importHints(account, trades)
  return {
    items: trades.map(({ trade }, index) => ({ ...trade, ...hints[index] })),
    ignored_assets: [...ignored].map(([name, count]) => ({ name, count })),
    rows_seen,
  }
}
