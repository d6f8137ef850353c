import { getAssetUnit } from '@/services/assets/holdingUnits'
import { noteDifference } from '@/services/trades/trade'
import { formatAmount } from '@/utils/format'
import { readNumber } from '@/utils/numberInput'
import { buysByAmount, impliedRate, isAbove, type NewHoldingForm } from './newHolding'

export interface Problem {
  message: string
  /** The field that shows the message. */
  at?: keyof NewHoldingForm
  /** The field's name for telemetry. Errors without a name aren't reported. */
  field?: string
  /** If set, a dialog or sheet explains the error. Other errors are shown as a toast. */
  kind?: 'format' | 'rate' | 'negative-cost'
}

export const fieldMessage = ({ kind, message }: Problem) =>
  kind === 'format' ? '数字格式有误，请修改' : message

export function findProblem(form: NewHoldingForm, today: string): Problem | undefined {
  return (
    findMalformed(form) ?? (form.mode === 'transaction' ? buyProblem(form, today) : snapshotProblem(form))
  )
}

type TypedField = [at: keyof NewHoldingForm, label: string, text: string]

const plainNumber = /^(\d+\.?\d*|\.\d+)$/
const largest = 1e12

/** A number that is malformed or unrealistically large. */
export function findMalformed(form: NewHoldingForm): Problem | undefined {
  const buy: TypedField[] = [
    ['buyPrice', '买入单价', form.buyPrice],
    ['buyQuantity', '买入份额', form.buyQuantity],
    ['buyFee', '手续费', form.hkConnect ? '' : form.buyFee],
    ['buyAmount', '买入金额', form.buyAmount],
    ['hkTradeAmount', '成交金额', form.hkConnect ? form.hkTradeAmount : ''],
    ['hkFee', '费用', form.hkConnect ? form.hkFee : ''],
    ['hkSettleAmount', '实际支出', form.hkConnect ? form.hkSettleAmount : ''],
  ]
  // A minus sign is allowed here, as another check has its own message for it.
  const snapshot: TypedField[] = [
    ['price', '价格/净值', form.price],
    ['quantity', '持有份额', form.quantity],
    ['amount', '持有金额', form.amount],
    ['costPrice', '持仓单位成本价', form.enableCost ? form.costPrice.replace(/^\s*-/, '') : ''],
    ['cumulativePnl', '累计收益', form.enableCumulative ? form.cumulativePnl.replace(/^\s*-/, '') : ''],
  ]
  for (const [at, label, typed] of form.mode === 'transaction' ? buy : snapshot) {
    const text = typed.trim()
    if (text && !plainNumber.test(text)) return { message: label, at, kind: 'format' }
    if (Number(text) > largest) return { message: `${label}超出合理范围`, at }
  }
  return undefined
}

const unitName = (form: NewHoldingForm) => getAssetUnit(form.asset.type).name

type Check = [isWrong: boolean, problem: Problem]
const firstProblem = (checks: Check[]) => checks.find(([isWrong]) => isWrong)?.[1]

const rateCheck = (form: NewHoldingForm): Check => [
  form.exchangeRate === null,
  { message: form.quoteCurrency, field: 'exchange_rate_unavailable', kind: 'rate' },
]

function buyProblem(form: NewHoldingForm, today: string): Problem | undefined {
  const { hkConnect } = form
  const byAmount = buysByAmount(form)
  const isMissing = (text: string) => !isAbove(readNumber(text))
  const { hkTradeAmount: trade, hkFee: fee, hkSettleAmount: settle } = form
  const gap = hkConnect ? noteDifference({ trade, fee, settle }, 'buy') : 0
  return firstProblem([
    [!form.buyDate, { message: '请选择买入日期', at: 'buyDate', field: 'tx_date' }],
    [form.buyDate > today, { message: '买入日期不能晚于今天', at: 'buyDate', field: 'tx_date' }],
    [isMissing(form.buyPrice), { message: '请输入有效的买入单价', at: 'buyPrice', field: 'tx_price' }],
    [
      byAmount && isMissing(form.buyAmount),
      { message: '请输入买入金额', at: 'buyAmount', field: 'tx_amount' },
    ],
    [
      isMissing(form.buyQuantity),
      byAmount
        ? { message: '金额扣费后不足以买入，请检查手续费', at: 'buyFee', field: 'tx_quantity' }
        : { message: `请输入有效的买入${unitName(form)}`, at: 'buyQuantity', field: 'tx_quantity' },
    ],
    rateCheck(form),
    [
      hkConnect && readNumber(form.hkTradeAmount) === undefined,
      { message: '请输入金额', at: 'hkTradeAmount' },
    ],
    [hkConnect && impliedRate(form) === null, { message: '请检查单价/份额/金额', at: 'hkTradeAmount' }],
    [gap !== 0, { message: `三项金额对不上，相差 ¥${formatAmount(Math.abs(gap))}`, at: 'hkSettleAmount' }],
  ])
}

function snapshotProblem(form: NewHoldingForm): Problem | undefined {
  const { enableCost, enableCumulative } = form
  const isMissing = (text: string) => !isAbove(readNumber(text))
  const cost = readNumber(form.costPrice)
  const cumulative = readNumber(form.cumulativePnl)
  return firstProblem([
    [isMissing(form.price), { message: '请输入有效的价格/净值', at: 'price', field: 'price' }],
    [
      isMissing(form.quantity),
      { message: `请输入有效的持有${unitName(form)}`, at: 'quantity', field: 'quantity' },
    ],
    [isMissing(form.amount), { message: '请输入有效的持有金额', at: 'amount', field: 'amount' }],
    rateCheck(form),
    [enableCost && cost === undefined, { message: '请输入持仓成本价', at: 'costPrice', field: 'cost_price' }],
    [
      enableCost && cost! < 0,
      { message: '成本价不能填负数', at: 'costPrice', field: 'cost_price_negative', kind: 'negative-cost' },
    ],
    [
      enableCumulative && !form.cumulativePnl.trim(),
      { message: '请输入累计收益', at: 'cumulativePnl', field: 'cumulative_pnl' },
    ],
    [
      enableCumulative && !(cumulative !== undefined && cumulative >= 0),
      { message: '请输入有效的累计收益', at: 'cumulativePnl', field: 'cumulative_pnl_invalid' },
    ],
  ])
}
