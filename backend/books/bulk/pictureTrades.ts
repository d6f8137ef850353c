import type { TradeParseItem, TradeParseResult } from '../../../src/records/imports'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import type { Body } from '../../body'
import { fail } from '../../context'
import { findInstrument } from '../../market/instruments'
import { priceOn, recentPriceDates } from '../../market/prices'
import { requireHolding } from '../holding'
import { duplicateHint } from './duplicateHint'

/** Nothing can be read from a picture as small as this. */
const smallestPicture = 3000

/** This backend reads no pictures: it answers with trades as a list of this holding would show them. */
export function readTradePictures(account: Account, body: Body): TradeParseResult {
  const holding = requireHolding(account, body.asset_id)
  const keys = Array.isArray(body.image_keys) ? body.image_keys : []
  const pictures = keys.map(
    (key) => account.get('uploads', key)?.content ?? fail(422, '图片已失效，请重新选择'),
  )
  if (!pictures.length) fail(422, '请先选择图片')
  if (pictures.every(({ length }) => length < smallestPicture)) {
    fail(422, '这张图里没有找到交易记录，请换一张交易列表的截图')
  }
  const instrument = findInstrument(holding.system_asset_id) ?? fail(422, '自定义资产不支持截图导入')
  const days = recentPriceDates(instrument, account.today, 12)
  const row = (place: number, more: Partial<TradeParseItem>): TradeParseItem => {
    const trade_date = days[place]!
    const price = priceOn(instrument, trade_date)
    return {
      row_index: place,
      raw_date: trade_date,
      trade_date,
      direction: 'buy',
      price,
      state: 'ready',
      ...more,
    }
  }
  const bought = (place: number, quantity: number) => {
    const { price } = row(place, {})
    const amount = round(price! * quantity * 1.0015, 2)
    return row(place, {
      ...{ raw_direction: '买入', quantity, amount, fee: round(amount - price! * quantity, 2) },
    })
  }
  const items = [
    bought(1, 100),
    bought(4, 200),
    row(6, {
      raw_direction: '卖出',
      direction: 'sell',
      quantity: 50,
      amount: round(row(6, {}).price! * 50, 2),
    }),
    row(8, { raw_direction: '申购', amount: 500, price: null }),
    row(10, { raw_direction: '确认中', direction: '', amount: 300, price: null, state: 'need_manual' }),
  ]
  return {
    items: items.map((item) => ({ ...item, ...duplicateHint(account, holding, item) })),
    message: '本地服务不识别图片，以下为示例记录',
    ignored_assets: keys.length > 1 ? [{ name: '其他基金', count: 2 }] : [],
    rows_seen: items.length,
  }
}
