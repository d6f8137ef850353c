import type { CashEntryType } from '../../../src/api/cash'
import { readCorrection } from '../../../src/api/corrections'
import { oldestFirst } from '../../../src/api/days'
import { policyTypes } from '../../../src/api/insurance'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import type { ColumnKind, Sheet } from '../../spreadsheets/writeWorkbook'
import { cashAccounts } from '../cash/cash'
import { listCashEntries } from '../cash/cashEntries'
import { mainCurrency, settlementCurrency } from '../display'
import { goalRecords } from '../goals/goalRecord'
import { paymentRecords } from '../insurance/payments'
import { policyRecords } from '../insurance/policyRecord'
import { liabilityRecords, movementRecords } from '../liabilities/liabilities'
import { owedOn } from '../liabilities/netWorth'
import { planOf } from '../liabilities/repaymentPlans'
import { planRecord } from '../plans/planRecord'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { withHeldQuantity } from '../trades/transactionRecord'
import { getTransactionTypeName } from '../trades/typeNames'
import { wealthTrend } from '../trend'
import { valuationList, valuedAsset } from '../valuations/valuations'

type Value = Sheet['rows'][number][number]
type Column<Item> = [title: string, value: (item: Item) => Value, kind?: ColumnKind]

const sheet = <Item>(name: string, items: Item[], columns: Column<Item>[]): Sheet => ({
  name,
  columns: columns.map(([title, , kind]) => ({ title, kind })),
  rows: items.map((item) => columns.map(([, value]) => value(item))),
})

/** Adds further sheets, unless they are empty. */
const nonEmptySheets = (main: Sheet, ...others: Sheet[]) => [
  main,
  ...others.filter(({ rows }) => rows.length),
]

const named = (names: Record<string, string>, key: string | null | undefined) => names[key ?? ''] ?? key ?? ''
const percent = (fraction: number | null | undefined) => (fraction ? round(fraction * 100, 4) : null)

const debtTypes = {
  mortgage: '房贷',
  car_loan: '车贷',
  credit_card: '信用卡',
  consumer_loan: '消费贷',
  personal_loan: '个人借款',
  other: '其他',
}
const statuses = {
  active: '进行中',
  paused: '已暂停',
  completed: '已完成',
  terminated: '已终止',
  cancelled: '已取消',
  pending_execution: '等待净值',
  closed: '已结清',
  surrendered: '已退保',
}
const moves = {
  buy: '买入',
  sell: '卖出',
  deposit: '转入',
  withdraw: '转出',
  dividend: '分红',
  adjust: '修正',
  init: '初始',
  repayment: '还款',
  close: '结清',
  premium: '保费',
  annuity: '年金',
  surrender: '退保',
  other: '其他',
} satisfies Record<CashEntryType, string> & Record<string, string>
const frequencies = { daily: '每日', weekly: '每周', biweekly: '每双周', monthly: '每月' }
const premiums = {
  monthly: '月缴',
  quarterly: '季缴',
  semi_yearly: '半年缴',
  yearly: '年缴',
  single: '趸缴',
}

/** The current state of all data. */
export function todaySheets(account: Account): Sheet[] {
  const { book } = account
  const portfolios = portfolioNames(account)
  const holdings = book.holdings().map((holding) => {
    const figures = book.valuation(holding)
    const key = holding.is_hk_connect ? 'cny' : 'own'
    return { ...figures, holding, profit: figures.position?.[key], allProfit: figures.cumulative?.[key] }
  })
  const debts = liabilityRecords(account)
  const repaid = debts.flatMap((debt) => {
    const plan = planOf(account, debt.id)
    return plan ? { ...plan, debt } : []
  })
  return nonEmptySheets(
    sheet('当前持仓快照', holdings, [
      ['组合', ({ holding }) => portfolios.get(holding.portfolio_id)],
      ['资产', ({ holding }) => book.nameOf(holding)],
      ['代码', ({ holding }) => findInstrument(holding.system_asset_id)?.code],
      ['份额', ({ quantity }) => quantity || null, 'number'],
      ['净值日期', ({ quote }) => quote?.date, 'date'],
      ['净值', ({ quote }) => quote?.price, 'number'],
      ['成本价', ({ unitCost }) => unitCost?.own, 'number'],
      ['币种', ({ holding }) => holding.original_currency],
      ['市值', ({ value }) => value.own, 'money'],
      ['市值（人民币）', ({ value }) => value.cny, 'money'],
      ['收益币种', ({ holding }) => settlementCurrency(holding)],
      ['持仓收益', ({ profit }) => profit, 'money'],
      ['累计收益', ({ allProfit }) => allProfit, 'money'],
      ['备注', ({ holding }) => holding.description],
    ]),
    sheet('现金账户', cashAccounts(account), [
      ['币种', ({ currency }) => currency],
      ['余额', ({ balance }) => balance, 'money'],
      ['年利率（%）', ({ annual_rate }) => percent(annual_rate), 'number'],
    ]),
    sheet('负债', debts, [
      ['名称', ({ name }) => name],
      ['类型', ({ liability_type }) => debtTypes[liability_type]],
      ['币种', ({ original_currency }) => original_currency],
      ['本金', ({ principal }) => principal, 'money'],
      ['剩余应还', ({ outstanding_amount }) => outstanding_amount, 'money'],
      ['剩余应还（人民币）', ({ cny_amount }) => cny_amount, 'money'],
      ['年利率（%）', ({ annual_rate }) => percent(annual_rate), 'number'],
      ['起始日期', ({ start_date }) => start_date, 'date'],
      ['到期日期', ({ end_date }) => end_date, 'date'],
      ['状态', ({ status }) => statuses[status]],
      ['备注', ({ description }) => description],
    ]),
    sheet('还款计划', repaid, [
      ['负债', ({ debt }) => debt.name],
      ['方式', ({ plan_mode }) => (plan_mode === 'fixed' ? '固定金额' : '手动还款')],
      ['每月还款日', ({ day_of_month }) => day_of_month],
      ['每月金额', ({ monthly_amount }) => monthly_amount || null, 'money'],
      ['币种', ({ debt }) => debt.original_currency],
      ['付款资产', ({ linked_asset_id }) => book.nameOf(book.holding(linked_asset_id ?? ''))],
      ['开始日期', ({ start_date }) => start_date, 'date'],
      ['状态', ({ status }) => statuses[status]],
      ['备注', ({ remark }) => remark],
    ]),
    sheet('估值资产', valuationList(account), [
      ['名称', ({ name }) => name],
      ['币种', ({ currency }) => currency],
      ['当前估值', ({ current_value }) => current_value, 'money'],
      ['估值日期', ({ valued_on }) => valued_on, 'date'],
      ['计入总资产', ({ counts_in_total }) => (counts_in_total ? '是' : '否')],
      ['备注', ({ remark }) => remark],
    ]),
    sheet('保单', policyRecords(account), [
      ['名称', ({ name }) => name],
      ['险种', ({ policy_type }) => named(policyTypes, policy_type)],
      ['被保对象', ({ subjects }) => subjects.map(({ name }) => name).join('、')],
      ['保险公司', ({ insurer }) => insurer],
      ['保单号', ({ policy_no }) => policy_no],
      ['币种', ({ currency }) => currency],
      ['保额', ({ face_amount }) => face_amount, 'money'],
      ['每期保费', ({ premium_amount }) => premium_amount, 'money'],
      ['缴费方式', ({ premium_frequency }) => premiums[premium_frequency]],
      ['已缴保费', ({ total_paid }) => total_paid, 'money'],
      ['现金价值', ({ cash_value }) => cash_value, 'money'],
      ['生效日期', ({ effective_date }) => effective_date, 'date'],
      ['保障截止', ({ coverage_end_date }) => coverage_end_date, 'date'],
      ['状态', ({ status, is_expired }) => (is_expired && status === 'active' ? '已到期' : statuses[status])],
      ['备注', ({ description }) => description],
    ]),
    sheet(
      '定投计划',
      account.list('recurring_plans').map((plan) => planRecord(account, plan)),
      [
        ['资产', ({ asset_name }) => asset_name],
        ['类型', ({ type }) => moves[type]],
        ['金额', ({ amount }) => (amount === null ? null : Number(amount)), 'money'],
        ['份额', ({ quantity }) => quantity, 'number'],
        ['币种', ({ original_currency }) => original_currency],
        ['周期', ({ frequency }) => frequencies[frequency]],
        ['开始日期', ({ start_date }) => start_date, 'date'],
        ['下次执行', ({ next_execute_date }) => next_execute_date, 'date'],
        ['状态', ({ status }) => named(statuses, status)],
        ['备注', ({ remark }) => remark],
      ],
    ),
    sheet('目标', goalRecords(account), [
      ['名称', ({ name }) => name],
      ['币种', ({ target_currency }) => target_currency],
      ['目标金额', ({ target_amount }) => target_amount, 'money'],
      ['当前金额', ({ current_amount }) => current_amount, 'money'],
      ['目标日期', ({ target_date }) => target_date, 'date'],
    ]),
  )
}

/** The changes in a period, oldest first: trades, cash entries, and changes of debts, valuations and policies. */
export function movementSheets(account: Account, from: string, to: string): Sheet[] {
  const { book } = account
  const portfolios = portfolioNames(account)
  const inRange = <Item>(items: Item[], dateOf: (item: Item) => string) =>
    items.filter((item) => dateOf(item) >= from && dateOf(item) <= to).sort(oldestFirst(dateOf))
  const trades = book.holdings().flatMap((holding) => {
    // Created once per holding, as it may have thousands of entries.
    const about = {
      portfolio: portfolios.get(holding.portfolio_id),
      asset: book.nameOf(holding),
      code: findInstrument(holding.system_asset_id)?.code,
    }
    return book.entries(holding.id).map((entry) => ({ entry: withHeldQuantity(entry, book), about }))
  })
  const cash = book.cash
    .accounts()
    .flatMap(({ currency }) => listCashEntries(account, currency, {}).reverse())
  const debts = liabilityRecords(account).flatMap((debt) =>
    movementRecords(account, debt.id)
      .reverse()
      .map((move) => ({ ...move, debt })),
  )
  const values = valuationList(account).flatMap((asset) =>
    valuedAsset(account, asset.id).records.map((value) => ({ ...value, asset })),
  )
  const payments = policyRecords(account).flatMap((policy) =>
    paymentRecords(account, policy.id).map((payment) => ({ ...payment, policy })),
  )
  return nonEmptySheets(
    sheet(
      '交易流水记录',
      inRange(trades, ({ entry }) => entry.date),
      [
        ['日期', ({ entry }) => entry.date, 'date'],
        ['组合', ({ about }) => about.portfolio],
        ['资产', ({ about }) => about.asset],
        ['代码', ({ about }) => about.code],
        ['类型', ({ entry }) => getTransactionTypeName(entry)],
        ['份额', ({ entry }) => entry.quantity, 'number'],
        ['价格', ({ entry }) => entry.original_price, 'number'],
        ['金额', ({ entry }) => round(entry.original_amount ?? 0, 2), 'money'],
        ['手续费', ({ entry }) => round(entry.original_fee ?? 0, 2), 'money'],
        ['币种', ({ entry }) => entry.original_currency ?? 'CNY'],
        // For Hong Kong Connect, this is the amount paid, which can't be calculated from the other columns.
        ['金额（人民币）', ({ entry }) => round(entry.amount ?? 0, 2), 'money'],
        ['手续费（人民币）', ({ entry }) => round(entry.fee ?? 0, 2), 'money'],
        ['备注', ({ entry }) => readCorrection(entry.remark).note],
      ],
    ),
    sheet(
      '现金流水',
      inRange(cash, ({ entry_date }) => entry_date),
      [
        ['日期', ({ entry_date }) => entry_date, 'date'],
        ['类型', ({ entry_type, transaction_type }) => named(moves, transaction_type ?? entry_type)],
        ['金额', ({ direction, amount }) => (direction === 'in' ? amount : -amount), 'money'],
        ['币种', ({ currency }) => currency],
        ['相关资产', ({ asset_name }) => asset_name],
        ['备注', ({ remark }) => remark],
      ],
    ),
    sheet(
      '负债流水',
      inRange(debts, ({ txn_date }) => txn_date),
      [
        ['日期', ({ txn_date }) => txn_date, 'date'],
        ['负债', ({ debt }) => debt.name],
        ['类型', ({ txn_type }) => moves[txn_type]],
        ['金额', ({ amount }) => amount, 'money'],
        ['其中利息', ({ interest_amount }) => interest_amount || null, 'money'],
        ['剩余应还', ({ outstanding_after }) => outstanding_after, 'money'],
        ['修正后本金', ({ principal }) => principal?.to, 'money'],
        ['币种', ({ original_currency }) => original_currency],
        ['付款资产', ({ linked_counterpart }) => linked_counterpart?.asset_name],
        ['备注', ({ remark }) => remark],
      ],
    ),
    sheet(
      '估值记录',
      inRange(values, ({ valued_on }) => valued_on),
      [
        ['日期', ({ valued_on }) => valued_on, 'date'],
        ['名称', ({ asset }) => asset.name],
        ['估值', ({ value }) => value, 'money'],
        ['币种', ({ asset }) => asset.currency],
        ['备注', ({ remark }) => remark],
      ],
    ),
    sheet(
      '保单收支',
      inRange(payments, ({ flow_date }) => flow_date),
      [
        ['日期', ({ flow_date }) => flow_date, 'date'],
        ['保单', ({ policy }) => policy.name],
        ['类型', ({ flow_type }) => moves[flow_type]],
        ['金额', ({ direction, amount }) => (direction === 'in' ? amount : -amount), 'money'],
        ['币种', ({ currency }) => currency],
        ['备注', ({ remark }) => remark],
      ],
    ),
  )
}

/** Assets, debts and net worth on each day. */
export function netWorthSheets(account: Account, from: string, to: string): Sheet[] {
  const display = mainCurrency(account)
  const trend = wealthTrend(account, 'all', display, false, Infinity)
  const owed = owedOn(account, trend?.dates ?? [], false, display)
  const days = (trend?.dates ?? []).map((date, index) => ({ date, place: index }))
  const inCurrency = (name: string, key: 'cny' | 'display'): Column<(typeof days)[number]>[] => [
    [`总资产（${name}）`, ({ place }) => trend![key][place], 'money'],
    [`总负债（${name}）`, ({ place }) => owed[key][place], 'money'],
    [`净资产（${name}）`, ({ place }) => round(trend![key][place]! - owed[key][place]!, 2), 'money'],
  ]
  return [
    sheet(
      '快照数据',
      days.filter(({ date }) => date >= from && date <= to),
      [
        ['日期', ({ date }) => date, 'date'],
        ...inCurrency('人民币', 'cny'),
        ...(display === 'CNY' ? [] : inCurrency(display, 'display')),
      ],
    ),
  ]
}
