import { ref } from 'vue'
import { readNumber } from '@/utils/numberInput'

export type TradeField = 'trade' | 'fee' | 'settle'

const fields: TradeField[] = ['trade', 'fee', 'settle']

/**
 * Keeps a contract note's three amounts consistent: without fees, the fees, and what was settled.
 * The user types any two; the third follows.
 */
export function useTradeFeeSettleLink(getDirection: () => string) {
  const texts = { trade: ref(''), fee: ref(''), settle: ref('') }
  let typedFields: TradeField[] = []

  function relink() {
    const open = fields.filter((field) => !typedFields.includes(field))
    const [follower] = open
    if (open.length !== 1 || !follower) return
    const [trade, fee, settle] = fields.map((field) => readNumber(texts[field].value) ?? Number.NaN) as [
      number,
      number,
      number,
    ]
    const sign = getDirection() === 'buy' ? 1 : -1
    const results = { settle: trade + sign * fee, trade: settle - sign * fee, fee: Math.abs(settle - trade) }
    const result = results[follower]
    texts[follower].value = Number.isFinite(result) ? result.toFixed(2) : ''
  }

  function onAmountInput(field: TradeField) {
    if (!typedFields.includes(field)) typedFields.push(field)
    relink()
  }

  const toText = (value: number | string | null | undefined) => String(value ?? '')

  return {
    ...texts,
    onAmountInput,
    relink,
    applyFee(value: number | string | null) {
      texts.fee.value = toText(value)
      onAmountInput('fee')
    },
    setTradeAndFee(trade: number | string | null, fee: number | string | null) {
      typedFields = ['trade', 'fee']
      texts.trade.value = toText(trade)
      texts.fee.value = toText(fee)
      relink()
    },
    reset() {
      typedFields = []
      for (const field of fields) texts[field].value = ''
    },
  }
}
